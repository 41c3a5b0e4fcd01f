// What a browser adds to the app by itself keeps to the app's choices: its scrollbars and menus to the scheme, its
// reading voice, hyphens and Chinese letter forms to the language, and the ring around what has the focus to the
// accent. A control that shows its focus itself sets its outline's width to 0. As on phones, a finger selects only what
// says `selectable`: a hold on anything else is the app's.
import { createElement, useLayoutEffect } from 'react'
import { useLanguage } from '@/i18n'
import { MOUSE_MEDIA_QUERY } from '@/platform/mouse.web'
import { useColors, useScheme } from './theme'

const LANGUAGES = { en: 'en', zh: 'zh-CN' }

export function ApplyBrowserStyles() {
  const { accent } = useColors()
  const scheme = useScheme()
  const language = useLanguage()
  useLayoutEffect(() => {
    document.documentElement.lang = LANGUAGES[language]
  }, [language])
  return createElement(
    'style',
    null,
    `:root { color-scheme: ${scheme} }
    :where(:focus-visible) { outline: 2px solid ${accent}; outline-offset: 2px }
    :where(input, textarea):where(:focus-visible) { outline-offset: -1px }
    @media not all and ${MOUSE_MEDIA_QUERY} { body { -webkit-user-select: none; user-select: none } }`,
  )
}
