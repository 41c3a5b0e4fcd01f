// React Native's text, of whose words only so many are drawn as can be seen. `AppText` is one, too.
import { Children, type ComponentProps, createContext, type ReactNode, use } from 'react'
import { Text as NativeText, type TextProps } from 'react-native'
import { markInvisibleCharactersInName } from '@/i18n/visibleText'
import { splitTextForFastRendering } from './optimizeText'
import { renderTextInPortions } from './textPortions'
import { clipToVisibleLines } from './truncation'

export function Text(props: ComponentProps<typeof NativeText>) {
  return <NativeText {...props}>{useTextChildrenToRender(props)}</NativeText>
}

/** To how many lines the text around this one is held. */
const LineLimitContext = createContext<number | undefined>(undefined)

/** What a text draws of its children. */
export function useTextChildrenToRender({ children, numberOfLines }: TextProps): ReactNode {
  const inheritedLimit = use(LineLimitContext)
  const rendered = mapTexts(children, text => {
    const lines = numberOfLines ?? inheritedLimit
    return lines
      ? splitTextForFastRendering(clipAndMarkInvisibleCharacters(text, lines))
      : renderTextInPortions(text)
  })
  if (!numberOfLines || typeof children === 'string') return rendered
  return <LineLimitContext value={numberOfLines}>{rendered}</LineLimitContext>
}

/** Within a text: what the app itself wrote, as blanks and points between names, and what has its marks already. */
export function VerbatimText({ children }: { children: string }) {
  const lineLimit = use(LineLimitContext)
  return lineLimit
    ? splitTextForFastRendering(clipToVisibleLines(children, lineLimit))
    : renderTextInPortions(children)
}

function mapTexts(children: ReactNode, render: (text: string) => ReactNode): ReactNode {
  if (typeof children === 'string') return render(children)
  return Array.isArray(children) ? Children.map(children, child => mapTexts(child, render)) : children
}

/** What is held to some lines mostly names something, and the name may come from anywhere. */
export function clipAndMarkInvisibleCharacters(text: string, maxLines = 1): string {
  // A phone ends the only line where the name's first one ends.
  return markInvisibleCharactersInName(
    clipToVisibleLines(maxLines === 1 ? text.replaceAll('\n', ' ') : text, maxLines),
  )
}
