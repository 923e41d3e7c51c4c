/*
 * Edits one model profile without keeping a copy of it: the inputs show the profile they are given
 * and report only the fields they change, which the owner has to merge and pass back. Choosing a
 * provider sends a whole set of fields at once, while most other inputs send one. The token limits
 * pass through a small number field that turns text into a positive number or undefined. The only
 * local state is whether the key help is open.
 */
import { useState } from 'react'
import { QuickSelect } from '#renderer/components/QuickSelect/QuickSelect.tsx'
import { Field } from '#renderer/components/ui/Field.tsx'
import { useLanguage } from '#renderer/text/use-language.ts'
import type { ModelApiType, ModelConfigProfile } from '#types/config.ts'
import { ApiKeyHelpModal } from '../subscription/ApiKeyHelpModal.tsx'
import { ModelIdField } from './ModelIdField.tsx'
import {
  describeProvider,
  getProviderType,
  MODEL_PROVIDER_LABELS,
  MODEL_PROVIDER_ORDER,
  type ModelProviderType,
} from './model-profile.ts'
import './model-config.css'

const TEXTS = {
  zh: {
    provider: '提供商',
    modelId: '模型 ID',
    keyExample: '输入 API Key',
    howToGet: '如何获取？',
    keyHint: '点击「如何获取」查看 API Key 获取方式',
    missing: '请填写',
  },
  en: {
    provider: 'Provider',
    modelId: 'Model ID',
    keyExample: 'Enter API Key',
    howToGet: 'How to get?',
    keyHint: 'Click “How to get?” to view API key options',
    missing: 'Required',
  },
}
const FOUND_OUT = '自动推断'

/**
 * Can be chosen for the custom provider only; the others take their type from the preset.
 */
const API_TYPES: { value: ModelApiType; label: string }[] = [
  { value: 'openai-completions', label: 'OpenAI Chat Completions' },
  { value: 'openai-responses', label: 'OpenAI Responses' },
  { value: 'anthropic-messages', label: 'Anthropic Messages' },
  { value: 'google-generative-ai', label: 'Google Generative AI' },
]

interface ModelProfileFormProps {
  /**
   * Has to reflect each reported change, since the inputs are controlled and would otherwise snap
   * back to the old text.
   */
  profile: ModelConfigProfile
  /** Tell at each required field that it is empty. */
  areGapsMarked: boolean
  /**
   * A field that is present but undefined means that a limit was cleared, so a merge must not skip
   * it.
   */
  onChange: (fields: Partial<ModelConfigProfile>) => void
}

/**
 * Choosing a provider sends what describeProvider returns: address, model id, name, API type and
 * limits are replaced by the preset's, including anything typed before. The API key isn't among
 * those fields and so stays. A model id is sent together with an equal name, which keeps the two
 * in step.
 */
export function ModelProfileForm({ profile, areGapsMarked, onChange }: ModelProfileFormProps) {
  const lang = useLanguage()
  const texts = TEXTS[lang]
  const [isHelpOpen, setIsHelpOpen] = useState(false)
  // A provider that the settings don't offer counts as custom here, which unlocks the API type and
  // leaves the model id without suggestions. The profile itself isn't changed by this.
  const providerType = getProviderType(profile)
  // Evaluated on every render, so a mark disappears with the first character typed. Only an empty
  // string is a gap; a single blank already counts as filled.
  const markGap = (value: string) => (areGapsMarked && !value ? texts.missing : undefined)
  return (
    <div className="form">
      <Field label={texts.provider}>
        <QuickSelect
          className="boxed"
          value={providerType}
          options={MODEL_PROVIDER_ORDER.map((type) => ({
            value: type,
            label: MODEL_PROVIDER_LABELS[type][lang],
          }))}
          onChange={(type) => onChange(describeProvider(type as ModelProviderType))}
        />
      </Field>
      <Field label={texts.modelId} required error={markGap(profile.modelId)}>
        <ModelIdField
          providerType={providerType}
          value={profile.modelId}
          onChange={(modelId) => onChange({ modelId, name: modelId })}
        />
      </Field>
      <div className="full">
        <Field label="API URL" required error={markGap(profile.baseUrl)}>
          <input
            className="input"
            spellCheck={false}
            value={profile.baseUrl}
            onChange={({ target }) => onChange({ baseUrl: target.value })}
          />
        </Field>
      </div>
      <div className="full">
        <Field label="API Type">
          <QuickSelect
            className="boxed"
            value={profile.apiType}
            options={API_TYPES}
            disabled={providerType !== 'custom'}
            onChange={(apiType) => onChange({ apiType: apiType as ModelApiType })}
          />
        </Field>
      </div>
      <Field label="Context Window">
        <TokenCountField
          value={profile.contextWindow}
          onChange={(contextWindow) => onChange({ contextWindow })}
        />
      </Field>
      <Field label="Max Tokens">
        <TokenCountField value={profile.maxTokens} onChange={(maxTokens) => onChange({ maxTokens })} />
      </Field>
      <div className="full api-key">
        <Field label="API Key" required hint={texts.keyHint} error={markGap(profile.apiKey)}>
          <input
            type="password"
            className="input"
            autoComplete="off"
            placeholder={texts.keyExample}
            value={profile.apiKey}
            onChange={({ target }) => onChange({ apiKey: target.value })}
          />
        </Field>
        <button type="button" className="link" onClick={() => setIsHelpOpen(true)}>
          {texts.howToGet}
        </button>
      </div>
      {isHelpOpen && <ApiKeyHelpModal onClose={() => setIsHelpOpen(false)} />}
    </div>
  )
}

interface TokenCountFieldProps {
  /** From the field around it. */
  id?: string
  /**
   * Undefined stands for no limit given, and the placeholder is shown then. A 0 is displayed the
   * same way.
   */
  value: number | undefined
  onChange: (value: number | undefined) => void
}

/**
 * Drops everything but digits before converting: "128,000" becomes 128000 and "128k" becomes 128.
 * Text without digits leaves an empty string, which Number turns into 0, and that is reported as
 * undefined, just like a typed 0. The remaining attributes are passed on to the input, so the id
 * from the surrounding field reaches it.
 */
function TokenCountField({ value, onChange, ...attributes }: TokenCountFieldProps) {
  return (
    <input
      {...attributes}
      className="input num"
      inputMode="numeric"
      placeholder={FOUND_OUT}
      value={value || ''}
      onChange={({ target }) => onChange(Number(target.value.replace(/\D/g, '')) || undefined)}
    />
  )
}
