import { expect, test } from 'vitest'
import { getTerminalTaskFailure } from './terminal-failure.ts'

test('only a line of its own tells that the model failed for good', () => {
  const cases: [string, string | undefined][] = [
    ['好\n\n❌ **模型调用失败**(已重试10次):超时 \n\n请检查', '超时'],
    ['❌ **模型无响应**：没有内容', '没有内容'],
    ['我见过 ❌ **模型调用失败**:超时', undefined],
    ['❌ **模型调用失败**:\n下一行', undefined],
  ]
  for (const [answer, failure] of cases) expect(getTerminalTaskFailure(answer)).toBe(failure)
})
