export { AgentRuntime } from './runtime.ts'
