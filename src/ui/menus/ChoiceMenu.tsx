// A button that opens a list of actions, either in a popover next to the button or in a sheet.
import { Fragment, type ReactNode, useEffect, useRef, useState } from 'react'
import {
  Pressable,
  type StyleProp,
  StyleSheet,
  useWindowDimensions,
  View,
  type ViewStyle,
} from 'react-native'
import { useT } from '@/i18n'
import { haptics } from '@/ui/haptics'
import { LazyRows } from '@/ui/lists/LazyRows'
import { ScrollView } from '@/ui/lists/ScrollView'
import { PRESSED_STYLE } from '@/ui/pressedStyle'
import { radii, space, themedStyles } from '@/ui/theme/theme'
import { AnchoredPopover, type AnchorRect, measureAnchor } from './AnchoredPopover'
import { ChoiceSheet } from './ChoiceSheet'
import { MenuRow } from './MenuRow'
import type { ViewHandle } from './measureAnchor'
import { type ChoiceSection, compactPopoverSections, stripJargonSections } from './menuSections'
import type { PopoverAlign, PopoverPlacement } from './popoverPosition'

const DEFAULT_WIDTH = 224
/** Gives the menu's button the shape of its content, so that the keyboard's focus ring fits. */
const PILL_SHAPE = { borderRadius: radii.pill }
export const CHOICE_MENU_MAX_WIDTH = 232

export interface ChoiceMenuProps {
  /** Accessibility label of the button, and the title of the sheet if there is no other. */
  label: string
  title?: string
  /** The content of the button. */
  children: ReactNode
  actions?: ChoiceSection
  sections?: readonly ChoiceSection[]
  disabled?: boolean
  presentation?: 'popover' | 'sheet'
  preferredPlacement?: PopoverPlacement | 'auto'
  align?: PopoverAlign | 'auto'
  popoverWidth?: number
  dimBackdrop?: boolean
  /** When this value changes, the menu closes at once and its position is discarded. */
  resetKey?: unknown
  style?: StyleProp<ViewStyle>
}

interface MenuState {
  resetKey: unknown
  open: boolean
  overflowOpen: boolean
  anchor: AnchorRect | null
}

export function ChoiceMenu({
  label,
  title = label,
  children,
  actions,
  sections = actions ? [actions] : [],
  disabled = false,
  presentation = 'popover',
  preferredPlacement,
  align,
  popoverWidth = DEFAULT_WIDTH,
  dimBackdrop,
  resetKey,
  style,
}: ChoiceMenuProps) {
  const t = useT()
  const trigger = useRef<ViewHandle>(null)
  const closed: MenuState = { resetKey, open: false, overflowOpen: false, anchor: null }
  const [storedState, setState] = useState(closed)
  const state = Object.is(storedState.resetKey, resetKey) ? storedState : closed

  // The latest `resetKey`. If it changes while `open` measures the button, the button is gone, and the menu must stay
  // closed.
  const latestResetKey = useRef(resetKey)
  useEffect(() => {
    latestResetKey.current = resetKey
  }, [resetKey])

  const open = async () => {
    haptics.present()
    const anchor = presentation === 'popover' ? await measureAnchor(trigger) : null
    if (Object.is(latestResetKey.current, resetKey))
      setState({ resetKey, open: true, overflowOpen: false, anchor })
  }
  const close = () => setState({ ...state, open: false })

  return (
    <View ref={trigger} collapsable={false} style={style}>
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={label}
        disabled={disabled}
        onPress={() => void open()}
        style={({ pressed }) => [PILL_SHAPE, pressed && PRESSED_STYLE]}
      >
        {children}
      </Pressable>
      {presentation === 'popover' && state.anchor ? (
        <PopoverMenu
          label={label}
          sections={sections}
          open={state.open}
          overflowOpen={state.overflowOpen}
          onClose={close}
          onMore={() => setState({ ...state, open: false, overflowOpen: true })}
          onMoreClose={() => setState({ ...state, overflowOpen: false })}
          anchor={state.anchor}
          width={Math.min(popoverWidth, CHOICE_MENU_MAX_WIDTH)}
          preferredPlacement={preferredPlacement}
          align={align}
          dimBackdrop={dimBackdrop}
          backdropLabel={t('Close menu')}
        />
      ) : (
        <ChoiceSheet
          open={state.open}
          onClose={close}
          title={title}
          sections={stripJargonSections(sections)}
        />
      )}
    </View>
  )
}

interface PopoverMenuProps {
  label: string
  sections: readonly ChoiceSection[]
  open: boolean
  overflowOpen: boolean
  onClose: () => void
  onMore: () => void
  onMoreClose: () => void
  anchor: AnchorRect
  width: number
  preferredPlacement?: PopoverPlacement | 'auto'
  align?: PopoverAlign | 'auto'
  dimBackdrop?: boolean
  backdropLabel: string
}

function PopoverMenu({ sections, overflowOpen, onMore, onMoreClose, ...popover }: PopoverMenuProps) {
  const t = useT()
  const { primary, overflow } = compactPopoverSections(sections)
  const more: ChoiceSection = [{ label: t('More'), icon: 'more', onPress: onMore }]
  return (
    <>
      <AnchoredPopover {...popover}>
        <PopoverMenuList sections={overflow ? [...primary, more] : primary} onClose={popover.onClose} />
      </AnchoredPopover>
      {overflow && (
        <ChoiceSheet open={overflowOpen} onClose={onMoreClose} title={t('More')} sections={[overflow]} />
      )}
    </>
  )
}

interface PopoverMenuListProps {
  sections: readonly ChoiceSection[]
  onClose: () => void
}

export function PopoverMenuList({ sections, onClose }: PopoverMenuListProps) {
  const styles = useStyles()
  const window = useWindowDimensions()
  // If the window's height isn't known yet, assume that of a common phone.
  const maxHeight = Math.min(360, Math.max(200, Math.round(0.52 * (window.height || 844))))
  return (
    <ScrollView
      style={[styles.list, { maxHeight }]}
      contentContainerStyle={styles.content}
      showsVerticalScrollIndicator={false}
    >
      <LazyRows>
        {sections.map((section, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: sections have no name and keep their order
          <Fragment key={index}>
            {index > 0 && <View style={styles.sectionDivider} />}
            <LazyRows>
              {section.map((item, row) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: two actions may have the same name
                <Fragment key={row}>
                  {row > 0 && <View style={styles.rowDivider} />}
                  <MenuRow item={item} onClose={onClose} compact />
                </Fragment>
              ))}
            </LazyRows>
          </Fragment>
        ))}
      </LazyRows>
    </ScrollView>
  )
}

const useStyles = themedStyles(colors => ({
  list: { flexGrow: 0 },
  content: { padding: space.sm },
  sectionDivider: {
    height: 1,
    marginVertical: space.xs,
    marginHorizontal: space.md,
    backgroundColor: colors.hairline,
  },
  rowDivider: {
    height: StyleSheet.hairlineWidth,
    marginHorizontal: space.md,
    backgroundColor: colors.hairline,
  },
}))
