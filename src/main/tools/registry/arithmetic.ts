/** Computes numbers joined by `+`, `-`, `*`, `/` and parentheses. Anything else fails: nothing is run as code. */
export function calculate(expression: string): number {
  // The last alternative turns any other visible character into a token of its own, so it is
  // refused later instead of being skipped.
  const tokens = expression.match(/\d+(?:\.\d+)?|\.\d+|\S/g) ?? []
  let position = 0
  // Moves on just when the next token is one of those expected; otherwise the position stays for
  // the caller to try something else.
  const take = (...expected: string[]) => {
    const token = tokens[position]
    if (token === undefined || !expected.includes(token)) return undefined
    position++
    return token
  }

  // Multiplication binds tighter because the operands are whole products: 2+3*4 adds 12 to 2. The
  // loop works from the left, so 8-3-2 gives 3.
  const readSum = (): number => {
    let value = readProduct()
    for (let sign = take('+', '-'); sign; sign = take('+', '-')) {
      const next = readProduct()
      value = sign === '+' ? value + next : value - next
    }
    return value
  }
  const readProduct = (): number => {
    let value = readFactor()
    for (let sign = take('*', '/'); sign; sign = take('*', '/')) {
      const next = readFactor()
      value = sign === '*' ? value * next : value / next
    }
    return value
  }
  const readFactor = (): number => {
    if (take('-')) return -readFactor()
    if (take('(')) {
      const value = readSum()
      if (!take(')')) throw new Error('缺少右括号')
      return value
    }
    const token = tokens[position++]
    if (token === undefined) throw new Error('表达式不完整')
    if (!/\d/.test(token)) throw new Error(`不支持的内容: ${token}`)
    return Number(token)
  }

  const value = readSum()
  // Catches what is left after a complete expression, such as the second number in "2 3".
  if (position < tokens.length) throw new Error(`不支持的内容: ${tokens[position]}`)
  // Division by zero ends here, as 1/0 gives Infinity and 0/0 gives NaN.
  if (!Number.isFinite(value)) throw new Error('结果不是有效的数字')
  return value
}
