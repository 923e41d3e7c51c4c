/*
 * Turns path strings into icon components and picks one by connector id. The factory fixes the
 * 24-unit square and leaves only size and class to the caller. The lookup compares the customer
 * service id as a whole first and then goes by the start of the id, answering undefined when
 * nothing fits.
 */
import type { ComponentType } from 'react'
import { CUSTOMER_SERVICE_ID } from '#shared/constants/agents.ts'

interface ConnectorIconProps {
  /** In pixels. */
  size?: number
  className?: string
}

/** One filled path in the colour of the text. */
function drawConnectorIcon(path: string): ComponentType<ConnectorIconProps> {
  return ({ size = 14, className }) => (
    <svg className={className} width={size} height={size} viewBox="0 0 24 24" aria-hidden="true">
      <path fill="currentColor" fillRule="evenodd" d={path} />
    </svg>
  )
}

/**
 * Made once at module level: a component created during a render would be a new type each time and
 * be mounted anew.
 */
export const FeishuIcon = drawConnectorIcon(
  'M6.2 3.5h7.6c2 2 3.3 4.3 3.9 6.9-1.8.5-3.3 1.5-4.7 2.9C11.4 9.5 9.2 6.2 6.2 3.5ZM22.6 10.7c-1.4 1.3-2.2 3-3.1 4.7-2 3.7-5 5.3-8.8 5.1-3.5-.2-6.5-1.5-9.2-3.7V7.6c3.3 3.4 7 6 11.3 7.5 2.6-3.4 5.9-5.2 9.8-4.4Z',
)

export const DingTalkIcon = drawConnectorIcon(
  'M3.6 2.5c5.6 1.5 11 3.5 16.2 6.2.7.4.9 1.1.6 1.8-.9 2-2 3.9-3.2 5.7h3L10.6 23l2.2-5.2H9.9l1.5-3.1c-3-.5-5.4-2-6.6-4.6 1.6.6 3.2.9 4.9.9C6.3 9.3 4 6.6 3.6 2.5Z',
)

export const WeComIcon = drawConnectorIcon(
  'M19.43 11.91A4.9 4.9 0 0 0 13.29 17.94A9 7.9 0 0 1 7.52 17.82L4.6 21.2L4.24 15.99A9 7.9 0 1 1 19.43 11.91ZM16.65 14.3a1.35 1.35 0 1 0 2.7 0a1.35 1.35 0 1 0 -2.7 0ZM18.95 16.6a1.35 1.35 0 1 0 2.7 0a1.35 1.35 0 1 0 -2.7 0ZM16.65 18.9a1.35 1.35 0 1 0 2.7 0a1.35 1.35 0 1 0 -2.7 0ZM14.35 16.6a1.35 1.35 0 1 0 2.7 0a1.35 1.35 0 1 0 -2.7 0Z',
)

/**
 * With the evenodd rule, the small circles inside the bubbles are cut out as eyes. The first one
 * starts at 5.55 and is 2.1 wide, so its centre lies at x 6.6.
 */
export const WeChatIcon = drawConnectorIcon(
  'M16.89 8.93A7.3 6.3 0 0 0 8.94 15.9A7.7 6.6 0 0 1 6.32 15.42L4.2 18.2L3.3 13.54A7.7 6.6 0 1 1 16.89 8.93ZM5.55 7.9a1.05 1.05 0 1 0 2.1 0a1.05 1.05 0 1 0 -2.1 0ZM10.55 7.9a1.05 1.05 0 1 0 2.1 0a1.05 1.05 0 1 0 -2.1 0ZM17.83 20.32A6.3 5.3 0 1 1 20.25 19.26L20.4 22.3ZM13.25 14a0.85 0.85 0 1 0 1.7 0a0.85 0.85 0 1 0 -1.7 0ZM17.45 14a0.85 0.85 0 1 0 1.7 0a0.85 0.85 0 1 0 -1.7 0Z',
)

export const CustomerServiceIcon = drawConnectorIcon(
  'M12 3a9 9 0 0 0-9 9v5a3 3 0 0 0 3 3h1.5a1 1 0 0 0 1-1v-6a1 1 0 0 0-1-1H5a7 7 0 0 1 14 0h-2.5a1 1 0 0 0-1 1v6a1 1 0 0 0 1 1h2.3a3.5 3.5 0 0 1-3.3 2H13v-.2a1 1 0 0 0-2 0V23a1 1 0 0 0 1 1h3.5a5.5 5.5 0 0 0 5.5-5.5V12a9 9 0 0 0-9-9Z',
)

const ICONS: [prefix: string, Icon: ComponentType<ConnectorIconProps>][] = [
  ['feishu', FeishuIcon],
  ['dingtalk', DingTalkIcon],
  ['wecom', WeComIcon],
  ['wechat', WeChatIcon],
]

/** Nothing for a connector without a drawing of its own. */
export function getConnectorIcon(connectorId = ''): ComponentType<ConnectorIconProps> | undefined {
  if (connectorId === CUSTOMER_SERVICE_ID) return CustomerServiceIcon
  // 'feishu-1' finds FeishuIcon; 'my-feishu' finds nothing, as the prefix must stand at the start.
  return ICONS.find(([prefix]) => connectorId.startsWith(prefix))?.[1]
}
