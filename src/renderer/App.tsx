import { useEffect, useState } from 'react'
import logo from './assets/s-logo.png'
import { ApiClient } from './client/api-client.ts'
import { DesktopContextMenu } from './components/DesktopContextMenu/DesktopContextMenu.tsx'
import { Segmented } from './components/ui/Segmented.tsx'
import { ShortcutProvider } from './shortcuts/ShortcutProvider.tsx'
import { getLanguage, storeLanguage } from './text/language.ts'
import { ThemeModeContext, useThemeMode } from './theme/use-theme-mode.ts'
import { GlobalToastHost } from './toast/GlobalToastHost.tsx'
import './App.css'
import { UserNameForm } from './UserNameForm.tsx'

const TEXTS = {
  zh: {
    introduction: '智能体工作台正在建设中。现在可以选择语言，并告诉智能体怎么称呼你。',
    language: '界面语言',
  },
  en: {
    introduction:
      'The agent workbench is being built. For now, choose a language and tell the agents your name.',
    language: 'Language',
  },
}

const LANGUAGES = [
  { value: 'zh', label: '中文' },
  { value: 'en', label: 'English' },
] as const

export function App() {
  const [language, setLanguage] = useState(getLanguage)
  const texts = TEXTS[language]
  const theme = useThemeMode()

  useEffect(() => {
    document.documentElement.dataset.lang = language
    document.documentElement.lang = language === 'en' ? 'en' : 'zh-CN'
    // The host chooses its texts by this setting; without it they stay in the language they had.
    ApiClient.saveAppSetting('language', language).catch(console.error)
  }, [language])

  return (
    <ThemeModeContext value={theme}>
      <ShortcutProvider>
        <main className="welcome">
          <img src={logo} alt="" />
          <h1>Korvane</h1>
          <p>{texts.introduction}</p>
          <Segmented
            label={texts.language}
            options={LANGUAGES}
            value={language}
            onChange={(chosen) => {
              storeLanguage(chosen)
              setLanguage(chosen)
            }}
          />
          <UserNameForm language={language} />
        </main>
        <GlobalToastHost />
        <DesktopContextMenu />
      </ShortcutProvider>
    </ThemeModeContext>
  )
}
