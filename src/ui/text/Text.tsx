// React Native's `Text`, but it only renders as much of the text as can be visible. `AppText` does the same.
import { Children, type ComponentProps, createContext, type ReactNode, use } from 'react'
import { Text as NativeText, type TextProps } from 'react-native'
import { markInvisibleCharactersInName } from '@/i18n/invisibleCharacters'
import { splitTextForFastRendering } from './fastTextRendering'
import { renderTextInChunks } from './renderTextInChunks'
import { truncateToLines } from './truncation'

export function Text(props: ComponentProps<typeof NativeText>) {
  return <NativeText {...props}>{useTruncatedChildren(props)}</NativeText>
}

/** The line limit of the text component around this one. */
const LineLimitContext = createContext<number | undefined>(undefined)

/** Returns the part of the children that has to be rendered. */
export function useTruncatedChildren({ children, numberOfLines }: TextProps): ReactNode {
  const inheritedLimit = use(LineLimitContext)
  const rendered = mapTexts(children, text => {
    const lines = numberOfLines ?? inheritedLimit
    return lines
      ? splitTextForFastRendering(truncateAndMarkInvisibleCharacters(text, lines))
      : renderTextInChunks(text)
  })
  if (!numberOfLines || typeof children === 'string') return rendered
  return <LineLimitContext value={numberOfLines}>{rendered}</LineLimitContext>
}

/**
 * Text in which invisible characters aren't marked. Use it for separators that the app adds between names, and for text
 * that is already marked.
 */
export function VerbatimText({ children }: { children: string }) {
  const lineLimit = use(LineLimitContext)
  return lineLimit
    ? splitTextForFastRendering(truncateToLines(children, lineLimit))
    : renderTextInChunks(children)
}

function mapTexts(children: ReactNode, render: (text: string) => ReactNode): ReactNode {
  if (typeof children === 'string') return render(children)
  return Array.isArray(children) ? Children.map(children, child => mapTexts(child, render)) : children
}

/**
 * Shortens a text with a line limit, and marks its invisible characters. Such a text is usually a name, and may come
 * from outside the app.
 */
export function truncateAndMarkInvisibleCharacters(text: string, maxLines = 1): string {
  // Replace line breaks by spaces. Phones would otherwise end a single-line text at its first line break.
  return markInvisibleCharactersInName(
    truncateToLines(maxLines === 1 ? text.replaceAll('\n', ' ') : text, maxLines),
  )
}
