import { getGatewayInstance } from '#main/base/gateway-slot.ts'
import { CUSTOMER_SERVICE_ID } from '#shared/constants/agents.ts'
import type { AgentTab } from '#types/agent-tab.ts'

/** The conversations of the customer service are named `<customer>||<account>`. */
export function getCustomerServiceAccount({ conversationId }: AgentTab): string | undefined {
  return conversationId?.split('||')[1]
}

/** The open tabs of a connector. The customer service's connector serves several accounts; only one is meant then. */
export function findConnectorTabs(connectorId: string, account?: string): AgentTab[] {
  const tabs = getGatewayInstance()?.getAllTabs() ?? []
  return tabs.filter(
    (tab) =>
      tab.connectorId === connectorId &&
      (connectorId !== CUSTOMER_SERVICE_ID || getCustomerServiceAccount(tab) === account),
  )
}
