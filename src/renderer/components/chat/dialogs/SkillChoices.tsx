/*
 * Lists skills as checkbox rows, with the ticks kept by the caller: a click hands back the set
 * that toggleEntry makes from the present one. Names in the set without a row are left to the
 * caller.
 */
import type { InstalledSkill } from './agent-dialog.ts'
import { CheckRow } from './CheckRow.tsx'
import { toggleEntry } from './toggle-entry.ts'

interface SkillChoicesProps {
  skills: readonly InstalledSkill[]
  /** By name. */
  chosen: ReadonlySet<string>
  onChange: (chosen: ReadonlySet<string>) => void
}

export function SkillChoices({ skills, chosen, onChange }: SkillChoicesProps) {
  // The name serves as key and as entry in the set, so it has to be unique among the skills.
  return skills.map(({ name, description }) => (
    <CheckRow
      key={name}
      checked={chosen.has(name)}
      onChange={() => onChange(toggleEntry(chosen, name))}
      note={description}
    >
      {name}
    </CheckRow>
  ))
}
