// Adds the notice that the computer is unavailable below the header of a page.
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { type ReactNode, use } from 'react'
import { View } from 'react-native'
import { themedStyles } from '../theme/theme'
import { ConnectionNoticeContext } from './connectionNotice'

interface PageWithConnectionNoticeProps {
  /** True if the page starts below its header, not behind it. */
  hasOpaqueHeader?: boolean
  children: ReactNode
}

/**
 * Shows the notice and makes room for it. If the page's content starts behind the header, the notice counts as part of
 * the header's height.
 */
export function PageWithConnectionNotice({
  hasOpaqueHeader = false,
  children,
}: PageWithConnectionNoticeProps) {
  const styles = useStyles()
  const notice = use(ConnectionNoticeContext)
  const headerHeight = use(HeaderHeightContext) ?? 0
  const renderNotice = (positionStyle: object) =>
    notice && <View style={[styles.strip, positionStyle, { height: notice.height }]}>{notice.element}</View>
  return (
    <HeaderHeightContext value={hasOpaqueHeader || !notice ? headerHeight : headerHeight + notice.height}>
      {hasOpaqueHeader && renderNotice({})}
      {children}
      {!hasOpaqueHeader && renderNotice({ position: 'absolute', top: headerHeight })}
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
