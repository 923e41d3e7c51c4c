import type { RuntimeGateway } from '#types/runtime.ts'

let instance: RuntimeGateway | undefined

/** The process-wide gateway; none before the start-up has published it. */
export function getGatewayInstance(): RuntimeGateway | undefined {
  return instance
}

export function setGlobalGatewayInstance(gateway: RuntimeGateway | undefined): void {
  instance = gateway
}
