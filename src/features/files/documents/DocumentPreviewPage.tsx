// Components that the previews of Word documents and slides share.
import type { ReactNode } from 'react'
import { View } from 'react-native'
import { ScrollView } from '@/ui/lists/ScrollView'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centeredTextStyles'
import { centeredColumnStyle, maxContentWidths, space } from '@/ui/theme/theme'

export interface DocumentPadding {
  /** Padding at the top and bottom. Default 0. */
  top?: number
  /**
   * Padding at the bottom. Default 0. The page adds `space.xxl` to it even when it is 0.
   */
  bottom?: number
}

/**
 * A `top` of 0 stays 0, because `&&` returns it before anything is added. Any other `top` gets
 * `space.xxl` on top of it.
 */
export function DocumentPreviewPage({
  top = 0,
  bottom = 0,
  children,
}: DocumentPadding & { children: ReactNode }) {
  return (
    <ScrollView
      tabIndex={0}
      contentContainerStyle={{
        ...centeredColumnStyle(maxContentWidths.chat),
        gap: space.md,
        paddingHorizontal: space.xl,
        // Start the page below the header's fade.
        paddingTop: top && top + space.xxl,
        paddingBottom: bottom + space.xxl,
      }}
    >
      {children}
    </ScrollView>
  )
}

export function EmptyDocumentNotice({ children }: { children: string }) {
  return (
    <AppText tone="muted" style={[CENTERED_TEXT, { paddingVertical: space.xxxl }]}>
      {children}
    </AppText>
  )
}

/**
 * The level is limited to 0 through 4 and indents by 14 per step: level 2 gives 28, level 7 gives
 * 56 and level -1 gives 0. The bullet's column is also 14 wide, so a nested bullet starts where
 * the text of the level above starts.
 */
export function DocumentBulletPoint({ level = 0, children }: { level?: number; children: string }) {
  return (
    <View style={{ flexDirection: 'row', paddingLeft: 14 * Math.min(4, Math.max(0, level)) }}>
      <AppText variant="reply" tone="inkSecondary" style={{ width: 14 }}>
        •
      </AppText>
      <AppText selectable variant="reply" style={{ flex: 1, minWidth: 0 }}>
        {children}
      </AppText>
    </View>
  )
}
