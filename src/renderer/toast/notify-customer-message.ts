import { playNotificationSound } from './notification-sound.ts'
import { showToast } from './toast.ts'

const MOST_SHOWN = 50

/** `direct` when no agent answers the customer, so that the user has to. */
export function notifyCustomerMessage(
  tab: { title?: string },
  text: string,
  direct: boolean,
  onClick: () => void,
): void {
  const shown = text.length > MOST_SHOWN ? `${text.slice(0, MOST_SHOWN)}...` : text
  showToast(direct ? 'wecom-direct' : 'wecom-agent', `📨 ${tab.title || '智能客服'}: ${shown}`, {
    duration: direct ? 10_000 : 5000,
    onClick,
  })
  playNotificationSound()
}
