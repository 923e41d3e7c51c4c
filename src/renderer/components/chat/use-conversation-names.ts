/*
 * Loads both names whenever the tab changes and then keeps them current from pushed updates; both
 * sources write the same two states. The returned user name is worked out anew at each render, so
 * a language switch needs no reload.
 */
import { useEffect, useState } from 'react'
import { ApiClient } from '#renderer/client/api-client.ts'
import { useLanguage } from '#renderer/text/use-language.ts'

interface ConversationNames {
  agentName: string
  userName: string
}

/** What the two who talk are called. */
export function useConversationNames(tabId: string): ConversationNames {
  const [agentName, setAgentName] = useState('Korvane')
  const [userName, setUserName] = useState({ name: 'user', isOwn: false })
  const language = useLanguage()

  useEffect(() => {
    let isShown = true
    ApiClient.getTabAgentName(tabId).then(
      (names) => {
        if (!isShown) return
        setAgentName(names.agentName)
        setUserName({ name: names.userName, isOwn: names.userNameCustomized })
      },
      (error) => console.error('加载 Tab Agent 名字失败:', error),
    )
    const endUpdates = ApiClient.onNameConfigUpdate((names) => {
      // An update without a tabId counts for every tab.
      if (names.tabId && names.tabId !== tabId) return
      if (names.agentName) setAgentName(names.agentName)
      if (names.userName) setUserName({ name: names.userName, isOwn: names.userNameCustomized === true })
    })
    return () => {
      isShown = false
      endUpdates()
    }
  }, [tabId])

  // A user who chose the name 'user' keeps it; the default 'user' becomes 我 in Chinese.
  const isUnnamed = userName.name === 'user' && !userName.isOwn
  return { agentName, userName: isUnnamed && language === 'zh' ? '我' : userName.name }
}
