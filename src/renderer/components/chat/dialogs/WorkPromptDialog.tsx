import { Lightbulb } from 'lucide-react'
import { useState } from 'react'
import { ApiClient } from '#renderer/client/api-client.ts'
import { Icon } from '#renderer/components/icons/Icon.tsx'
import { useLanguage } from '#renderer/text/use-language.ts'
import { MAX_WORK_PROMPT_LENGTH } from '#shared/constants/agents.ts'
import { saveForTabs, type WorkPromptRequest } from './agent-dialog.ts'
import { SettingDialog } from './SettingDialog.tsx'

const TEXTS = {
  zh: {
    title: '工作提示词',
    folder: '项目工作文件夹：',
    question: '什么是工作提示词？',
    answer:
      '工作提示词可以告诉 AI 它应该扮演什么角色、用什么语气回复、需要注意哪些事项。设置后，AI 在每次对话中都会遵循这些指导。例如：「你是一个专业的售后客服，回复要简洁友好，遇到退款问题引导用户联系人工客服。」',
    example: [
      '例如：',
      '你是一个专业的客服助手，请注意以下几点：',
      '1. 回复要简洁友好，不超过 200 字',
      '2. 遇到技术问题，先询问具体情况再给建议',
      '3. 无法解决的问题，引导用户联系人工客服',
    ].join('\n'),
    clear: '清空',
    save: '保存配置',
  },
  en: {
    title: 'Work Prompt',
    folder: 'Project Folder: ',
    question: 'What is a Work Prompt?',
    answer:
      'Work prompts tell the AI what role to play, what tone to use, and what to pay attention to. Once set, the AI will follow these guidelines in every conversation.',
    example: 'e.g. You are a professional customer service assistant...',
    clear: 'Clear',
    save: 'Save Configuration',
  },
}

interface WorkPromptDialogProps {
  dialog: WorkPromptRequest
  onClose: () => void
}

export function WorkPromptDialog({ dialog, onClose }: WorkPromptDialogProps) {
  const texts = TEXTS[useLanguage()]
  const { tabIds, boundFolder } = dialog
  const [workPrompt, setWorkPrompt] = useState(dialog.workPrompt ?? '')
  const save = (value: string | null) => saveForTabs(tabIds, (id) => ApiClient.setTabWorkPrompt(id, value))
  return (
    <SettingDialog
      layerId="tab-dialogs"
      title={texts.title}
      width={700}
      submitLabel={texts.save}
      onSubmit={() => save(workPrompt.trim() || null)}
      alternative={workPrompt ? { label: texts.clear, onSelect: () => save(null) } : undefined}
      isUnknown={dialog.workPrompt === undefined}
      onClose={onClose}
    >
      {boundFolder && (
        <p>
          {texts.folder}
          <code>{boundFolder}</code>
        </p>
      )}
      <div className="notice">
        <Icon icon={Lightbulb} />
        <div>
          <strong>{texts.question}</strong>
          <p>{texts.answer}</p>
        </div>
      </div>
      <div className="work-prompt">
        <textarea
          // biome-ignore lint/a11y/noAutofocus: the dialog is opened to type into it.
          autoFocus
          className="input"
          aria-label={texts.title}
          placeholder={texts.example}
          value={workPrompt}
          onChange={({ target }) =>
            target.value.length <= MAX_WORK_PROMPT_LENGTH && setWorkPrompt(target.value)
          }
        />
        <p className="meta num">
          {workPrompt.length} / {MAX_WORK_PROMPT_LENGTH}
        </p>
      </div>
    </SettingDialog>
  )
}
