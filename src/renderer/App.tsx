import { useEffect, useState } from 'react'
import logo from './assets/s-logo.png'
import { korvane } from './host.ts'
import { getLanguage, type Language, storeLanguage } from './text/language.ts'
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
    korvane.saveAppSetting('language', language).catch(console.error)
  }, [language])

  const chooseLanguage = (chosen: Language) => {
    storeLanguage(chosen)
    setLanguage(chosen)
  }

  return (
    <main className="welcome">
      <img className="welcome-logo" src={logo} alt="" />
      <h1>Korvane</h1>
      <p>{texts.introduction}</p>
      <fieldset className="language-choice">
        <legend>{texts.language}</legend>
        {(['zh', 'en'] as const).map((option) => (
          <label key={option}>
            <input
              type="radio"
              name="language"
              checked={language === option}
              onChange={() => chooseLanguage(option)}
            />
            {option === 'zh' ? '中文' : 'English'}
          </label>
        ))}
      </fieldset>
      <UserNameForm language={language} />
    </main>
  )
}
