// React Native's text, of whose words only so many are drawn as can be seen. `AppText` is one, too.
import { Children, type ComponentProps, createContext, type ReactNode, use } from 'react'
import { Text as NativeText, type TextProps } from 'react-native'
import { visibleName } from '@/i18n/visibleText'
import { startOf } from './looksCut'
import { inPortions } from './portions'
import { quickToDraw } from './quickToDraw'

export function Text(props: ComponentProps<typeof NativeText>) {
  return <NativeText {...props}>{useWordsInSight(props)}</NativeText>
}

/** To how many lines the text around this one is held. */
const LinesAround = createContext<number | undefined>(undefined)

/** What a text draws of its children. */
export function useWordsInSight({ children, numberOfLines }: TextProps): ReactNode {
  const around = use(LinesAround)
  const shown = drawn(children, words => {
    const lines = numberOfLines ?? around
    return lines ? quickToDraw(named(words, lines)) : inPortions(words)
  })
  if (!numberOfLines || typeof children === 'string') return shown
  return <LinesAround value={numberOfLines}>{shown}</LinesAround>
}

/** Within a text: what the app itself wrote, as blanks and points between names, and what has its marks already. */
export function AsWritten({ children }: { children: string }) {
  const around = use(LinesAround)
  return around ? quickToDraw(startOf(children, around)) : inPortions(children)
}

function drawn(children: ReactNode, draw: (words: string) => ReactNode): ReactNode {
  if (typeof children === 'string') return draw(children)
  return Array.isArray(children) ? Children.map(children, child => drawn(child, draw)) : children
}

/** What is held to some lines mostly names something, and the name may come from anywhere. */
export function named(words: string, lines = 1): string {
  // A phone ends the only line where the name's first one ends.
  return visibleName(startOf(lines === 1 ? words.replaceAll('\n', ' ') : words, lines))
}
