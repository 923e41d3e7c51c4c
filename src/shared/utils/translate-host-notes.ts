/** Each stands in a line of its own, or begins one. */
const NOTES: readonly [RegExp, string][] = [
  [/^> ↗️ 补充指令: /gm, '> ↗️ Added instruction: '],
  [/^\[生成已停止\]$/gm, '[Stopped]'],
  [/^❌ \*\*模型调用失败\*\*:/gm, '❌ **The model call failed**: '],
  [/^❌ \*\*模型调用失败\*\*\(已重试(\d+)次\):/gm, '❌ **The model call failed** (after $1 retries): '],
  [
    /^请检查模型配置\(API Key、模型名称、权限等\)后重试。$/gm,
    'Check the model’s settings (API key, model ID, permissions), then try again.',
  ],
  [/^请检查网络连接或稍后重试。$/gm, 'Check the network, or try again later.'],
  [
    /^❌ \*\*模型无响应\*\*\(已重试(\d+)次\):模型未返回任何内容,请检查模型配置或网络连接。$/gm,
    '❌ **The model doesn’t answer** (after $1 retries): it returned nothing. Check its settings or the network.',
  ],
  [
    /^模型可能正在长时间思考中，如果你觉得等待过久，可以手动重试$/gm,
    'The model may be thinking for long. If it takes too long, you can retry',
  ],
  [/^历史记录新格式转换中$/gm, 'Converting history to the new format'],
]

/** What the host notes in answers is kept in Chinese: it reads some of it again. */
export function translateHostNotes(text: string, language: 'zh' | 'en'): string {
  if (language === 'zh') return text
  return NOTES.reduce((translated, [note, translation]) => translated.replace(note, translation), text)
}
