import { useEffect, useState } from 'react'
import { ApiClient } from '#renderer/client/api-client.ts'
import { useLanguage } from '#renderer/text/use-language.ts'

/** What the agents call the user. Asked again with each tab: it may have been changed in the settings. */
export function useUserName(tabId: string): string {
  const [{ name, isOwn }, setUserName] = useState({ name: 'user', isOwn: false })
  const language = useLanguage()

  useEffect(() => {
    let isShown = true
    const keep = ({ userName, userNameCustomized }: { userName?: string; userNameCustomized?: boolean }) => {
      if (isShown && userName) setUserName({ name: userName, isOwn: userNameCustomized === true })
    }
    ApiClient.getTabAgentName(tabId).then(keep, (error) => console.error('加载 Tab Agent 名字失败:', error))
    const endUpdates = ApiClient.onNameConfigUpdate(keep)
    return () => {
      isShown = false
      endUpdates()
    }
  }, [tabId])

  return name === 'user' && !isOwn && language === 'zh' ? '我' : name
}
