// Applies the user's theme and language to what the browser itself adds, such as scrollbars, hyphenation and the focus
// ring. A control without a focus ring sets its outline width to 0. On touchscreens, only `selectable` text can be
// selected, because the app uses long presses for other things.
import { createElement, useLayoutEffect } from 'react'
import { useLanguage } from '@/i18n'
import { MOUSE_MEDIA_QUERY } from '@/platform/mouse.web'
import { useColors, useScheme } from './theme'

const LANGUAGES = { en: 'en', zh: 'zh-CN' }

export function GlobalBrowserStyles() {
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
