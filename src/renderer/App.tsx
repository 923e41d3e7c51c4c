import { useEffect, useState } from 'react'
import logo from './assets/s-logo.png'
import { ApiClient } from './client/api-client.ts'
import { getLanguage, type Language, storeLanguage } from './text/language.ts'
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

export function App() {
  const [language, setLanguage] = useState(getLanguage)
  const texts = TEXTS[language]

  useEffect(() => {
    document.documentElement.dataset.lang = language
    document.documentElement.lang = language === 'en' ? 'en' : 'zh-CN'
    // The host chooses its texts by this setting; without it they stay in the language they had.
    ApiClient.saveAppSetting('language', language).catch(console.error)
  }, [language])

  const chooseLanguage = (chosen: Language) => {
    storeLanguage(chosen)
    setLanguage(chosen)
  }

  return (
    <main className="welcome">
      <img src={logo} alt="" />
      <h1>Korvane</h1>
      <p>{texts.introduction}</p>
      <fieldset className="segmented" aria-label={texts.language}>
        {(['zh', 'en'] as const).map((option) => (
          <button
            type="button"
            key={option}
            aria-pressed={language === option}
            onClick={() => chooseLanguage(option)}
          >
            {option === 'zh' ? '中文' : 'English'}
          </button>
        ))}
      </fieldset>
      <UserNameForm language={language} />
    </main>
  )
}
