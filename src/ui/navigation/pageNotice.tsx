// What every page says under its header, whatever the page is about: that the computer is out of reach, for one.
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { createContext, type ReactElement, type ReactNode, use } from 'react'
import { View } from 'react-native'
import { themedStyles } from '../theme/theme'

export interface PageNotice {
  element: ReactElement
  height: number
}

/** Null while there is nothing to say. */
export const PageNoticeContext = createContext<PageNotice | null>(null)

interface UnderHeaderProps {
  /** The page begins below its header, not behind it. */
  opaque?: boolean
  children: ReactNode
}

/** Around a page that has its navigator's own header. The notice takes its place as if the header were taller. */
export function UnderHeader({ opaque = false, children }: UnderHeaderProps) {
  const styles = useStyles()
  const notice = use(PageNoticeContext)
  const header = use(HeaderHeightContext) ?? 0
  const strip = (place: object) =>
    notice && <View style={[styles.strip, place, { height: notice.height }]}>{notice.element}</View>
  return (
    <HeaderHeightContext value={opaque || !notice ? header : header + notice.height}>
      {opaque && strip({})}
      {children}
      {!opaque && strip({ position: 'absolute', top: header })}
    </HeaderHeightContext>
  )
}

const useStyles = themedStyles(() => ({
  strip: {
    left: 0,
    right: 0,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 24,
    pointerEvents: 'box-none',
  },
}))
