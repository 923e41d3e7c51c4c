/*
 * Shows the state of a model trial: a spinner line while asking, a check mark once the model
 * answers, or an error notice with advice for the kind of problem and any detail that came with
 * it.
 */
import { Check } from 'lucide-react'
import { Icon } from '#renderer/components/icons/Icon.tsx'
import { Notice } from '#renderer/components/ui/Notice.tsx'
import { useLanguage } from '#renderer/text/use-language.ts'
import type { ModelProblem } from '#types/operations/model-config.ts'

/**
 * The keys asking and answers equal the string states, and those under problems equal the kinds of
 * ModelProblem, because the texts are looked up by them directly.
 */
const TEXTS = {
  zh: {
    asking: '正在确认模型能否回答…',
    answers: '模型可以回答',
    problems: {
      address: '无法连接 API URL，请检查地址和网络。',
      key: 'API Key 被拒绝，请检查它是否完整、是否属于该服务。',
      model: '该地址没有这个模型，请检查模型 ID 和 API URL。',
      time: '模型在 30 秒内没有回答，请稍后重试。',
      other: '模型没有回答，请根据以下说明检查配置。',
    },
  },
  en: {
    asking: 'Checking whether the model answers…',
    answers: 'The model answers',
    problems: {
      address: 'The API URL can’t be reached. Check the address and your network.',
      key: 'The API key was refused. Check that it is complete and belongs to this service.',
      model: 'There is no such model at this address. Check the model ID and the API URL.',
      time: 'The model gave no answer within 30 seconds. Try again later.',
      other: 'The model doesn’t answer. Check the configuration against what the service says:',
    },
  },
}

export function ModelTrialResult({ state }: { state: 'asking' | 'answers' | ModelProblem }) {
  const texts = TEXTS[useLanguage()]
  // Only a problem is an object; past this branch the type is narrowed to the two strings that
  // serve as text keys.
  if (typeof state === 'object') {
    return (
      <Notice kind="error">
        {texts.problems[state.kind]}
        {state.detail && <p className="meta">{state.detail}</p>}
      </Notice>
    )
  }
  // The status role lets screen readers announce the change from asking to answering without
  // moving the focus.
  return (
    <p className="model-trial" role="status">
      {state === 'asking' ? <i className="spinner" /> : <Icon icon={Check} small />}
      {texts[state]}
    </p>
  )
}
