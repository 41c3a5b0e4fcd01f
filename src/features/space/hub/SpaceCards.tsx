// Cards of folders and items in the list of Space.
import { memo } from 'react'
import { ActivityIndicator, Image, Pressable, View } from 'react-native'
import { FileBadge } from '@/features/media/FileBadge'
import { RemoteImage } from '@/features/media/RemoteImage'
import { FileReloadKeyContext } from '@/features/media/useMediaSource'
import { useT } from '@/i18n'
import { joinAccessibilityLabel } from '@/i18n/joinAccessibilityLabel'
import { fileKind } from '@/tarn/files/fileKind'
import type { MediaRef } from '@/tarn/files/mediaRef'
import {
  kindDisplayLabel,
  type SpaceFolder,
  type SpaceItemKind,
  type SpaceItemSummary,
} from '@/tarn/space/spaceItems'
import type { PressState } from '@/ui/choices/RowButton'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { longPressProps } from '@/ui/menus/longPressProps'
import { AppText } from '@/ui/text/AppText'
import {
  centeredSquareStyle,
  panelBoxStyle,
  RADIUS_CURVE,
  radii,
  sizes,
  space,
  tabularNums,
  themedStyles,
  useColors,
  withAlpha,
} from '@/ui/theme/theme'
import { formatSpaceFolderSummary } from '../folderSummary'

/**
 * Draws the cards from which the Space list is built, each taking ready data and reporting presses
 * back through callbacks. Folders, pending documents and items without a picture share one flat
 * layout: an icon, then a title above a detail line. An item with a picture gets a tall layout
 * instead, with the picture on top and a footer below. The menu button of an item lies over the
 * card as a sibling of its pressable area, so the layouts leave a gap of the same width for it.
 * This height sizes the picture area and also tells the overlay where the footer begins.
 */
const PREVIEW_HEIGHT = 152

/**
 * The `Record` type demands an entry for each kind, so adding a kind to `SpaceItemKind` fails the
 * type check until it has an icon here. `ItemIcon` doesn't read the `file` entry, because it draws
 * a badge for files.
 */
export const SPACE_ITEM_ICONS: Readonly<Record<SpaceItemKind, IconName>> = {
  page: 'note',
  slides: 'slides',
  sheet: 'table',
  board: 'layers',
  design: 'layers',
  app: 'globe',
  site: 'globe',
  image: 'image',
  file: 'note',
}

interface SpaceFolderCardProps {
  folder: SpaceFolder
  /** False if something that the folder may contain couldn't be loaded. */
  isComplete: boolean
  /**
   * Receives the folder, so that one function can serve all the cards. A new closure for each row
   * would defeat the `memo` below.
   */
  onPress: (folder: SpaceFolder) => void
}

export const SpaceFolderCard = memo(function SpaceFolderCard(props: SpaceFolderCardProps) {
  const { folder, isComplete, onPress } = props
  const t = useT()
  const styles = useStyles()
  const { inkHint, inkSecondary } = useColors()
  // Used twice: as the visible detail line, and in the label of the whole card for screen readers.
  const summary = formatSpaceFolderSummary(folder.counts, isComplete)
  return (
    <Pressable
      role="button"
      aria-label={joinAccessibilityLabel(t, folder.title, summary)}
      onPress={() => onPress(folder)}
      style={state => [styles.card, styles.row, highlightStyle(styles, state)]}
    >
      <View style={styles.icon}>
        <Icon name="folder" color={inkSecondary} />
      </View>
      <CardTexts title={folder.title} detail={summary} />
      <Icon name="chevronRight" size={sizes.iconSm} color={inkHint} />
    </Pressable>
  )
})

/** Placeholder for a document that the computer is creating. */
export function PendingDocumentCard({ title }: { title: string }) {
  const t = useT()
  const styles = useStyles()
  return (
    <View aria-busy style={[styles.card, styles.row]}>
      <View style={styles.icon}>
        <ActivityIndicator aria-hidden size="small" />
      </View>
      <CardTexts title={title} detail={t(kindDisplayLabel('page'))} />
    </View>
  )
}

interface SpacePreviewCardProps {
  item: SpaceItemSummary
  /** Formatted age of the item. */
  timeLabel: string
  onPress: (item: SpaceItemSummary) => void
  /**
   * Without this, or if the item's source isn't a page, the card ends in a chevron and a long
   * press has no handler.
   */
  onMenu?: (item: SpaceItemSummary) => void
}

/**
 * `memo` compares the props shallowly. Because the age arrives as a finished string, a card whose
 * label still reads the same is not rendered again when the list's clock moves on.
 */
export const SpacePreviewCard = memo(function SpacePreviewCard(props: SpacePreviewCardProps) {
  const { item, timeLabel, onPress, onMenu } = props
  const t = useT()
  const styles = useStyles()
  const { inkHint } = useColors()
  const kind = t(kindDisplayLabel(item.kind))
  const imageRef = libraryImageRef(item)
  // One of the two sources is enough for the tall layout. A thumbnail URI is drawn directly, and
  // the library reference is the fallback that goes through `RemoteImage`.
  const hasPreview = item.thumbnailUri !== undefined || imageRef !== undefined
  // This one value decides everything about the menu: the long press, the gap in the layout, and
  // whether a button or a chevron is drawn. Keep these tied to it, or a gap could appear without a
  // button.
  const openMenu = item.sourceType === 'page' && onMenu ? () => onMenu(item) : undefined
  // Only one of the two places below draws this: the chevron goes inside the pressable area, the
  // menu button outside of it.
  const trailing = openMenu ? (
    <MenuButton title={item.title} onPress={openMenu} />
  ) : (
    <Icon name="chevronRight" size={sizes.iconSm} color={inkHint} />
  )
  return (
    <View style={styles.card}>
      <Pressable
        role="button"
        aria-label={joinAccessibilityLabel(t, item.title, kind, timeLabel)}
        onPress={() => onPress(item)}
        {...(openMenu && longPressProps(openMenu))}
        style={state => [hasPreview ? undefined : styles.row, highlightStyle(styles, state)]}
      >
        {hasPreview ? (
          <>
            <View style={styles.stage}>
              {item.thumbnailUri ? (
                <Image source={{ uri: item.thumbnailUri }} style={styles.picture} alt={item.title} />
              ) : (
                <FileReloadKeyContext value={item.updatedAt}>
                  <RemoteImage mediaRef={imageRef} label={item.title} style={styles.picture} />
                </FileReloadKeyContext>
              )}
              <View style={styles.chip}>
                <AppText variant="captionMedium" tone="ink">
                  {kind}
                </AppText>
              </View>
            </View>
            <View style={styles.footer}>
              <AppText variant="uiMedium" tone="ink" numberOfLines={1} style={styles.grow}>
                {item.title}
              </AppText>
              {item.pinned && <PinnedIcon />}
              <AppText variant="caption" tone="muted" style={tabularNums}>
                {timeLabel}
              </AppText>
              {openMenu ? <View style={styles.buttonPlace} /> : trailing}
            </View>
          </>
        ) : (
          <>
            <ItemIcon item={item} />
            <CardTexts title={item.title} detail={`${kind} · ${timeLabel}`} />
            {item.pinned && <PinnedIcon />}
            {openMenu ? <View style={styles.buttonPlace} /> : trailing}
          </>
        )}
      </Pressable>
      {/* Outside of the card's own button, because screen readers can't reach a button within a button. */}
      {openMenu && <View style={[styles.button, hasPreview && styles.buttonBelow]}>{trailing}</View>}
    </View>
  )
})

/**
 * The badge of a file depends on its title and MIME type, while other kinds have a fixed icon.
 */
function ItemIcon({ item: { kind, title, libraryMimeType } }: { item: SpaceItemSummary }) {
  const styles = useStyles()
  const { inkSecondary } = useColors()
  return (
    <View style={styles.icon}>
      {kind === 'file' ? (
        <FileBadge kind={fileKind(title, libraryMimeType)} size={20} />
      ) : (
        <Icon name={SPACE_ITEM_ICONS[kind]} color={inkSecondary} />
      )}
    </View>
  )
}

/**
 * `flex: 1` with `minWidth: 0` lets the texts shrink, so a long title is cut off instead of
 * pushing the icons at the end out of the card.
 */
function CardTexts({ title, detail }: { title: string; detail: string }) {
  return (
    <View style={{ flex: 1, minWidth: 0, gap: space.xxs }}>
      <AppText variant="uiMedium" tone="ink" numberOfLines={1}>
        {title}
      </AppText>
      <AppText variant="secondary" tone="muted" numberOfLines={1} style={tabularNums}>
        {detail}
      </AppText>
    </View>
  )
}

function PinnedIcon() {
  const { inkHint } = useColors()
  return <Icon name="pinFilled" size={14} color={inkHint} />
}

/**
 * The title is part of the label, because otherwise the buttons of all cards would sound the same
 * in a screen reader.
 */
function MenuButton({ title, onPress }: { title: string; onPress: () => void }) {
  const t = useT()
  const styles = useStyles()
  const { inkSecondary } = useColors()
  return (
    <Pressable
      role="button"
      aria-label={`${t('More actions')} ${title}`}
      hitSlop={space.sm}
      onPress={onPress}
      style={state => [styles.menu, highlightStyle(styles, state)]}
    >
      <Icon name="more" size={18} color={inkSecondary} />
    </Pressable>
  )
}

/** Returns the reference to an image that has to be loaded from the computer. */
function libraryImageRef({ sourceType, kind, libraryMediaPath, id }: SpaceItemSummary): MediaRef | undefined {
  // Everything except library images gets `undefined`, and then the card has a picture only if
  // there is a thumbnail.
  if (sourceType !== 'library' || kind !== 'image') return undefined
  // The path is preferred. An item with the id `a1` and no path, or an empty one, gives `{
  // libraryId: 'a1' }`.
  return libraryMediaPath ? { path: libraryMediaPath } : { libraryId: id }
}

/**
 * Gives `false` when the card is neither pressed nor hovered, which a style array ignores.
 */
const highlightStyle = (styles: ReturnType<typeof useStyles>, { pressed, hovered }: PressState) =>
  (pressed || hovered) && styles.lit

/**
 * Shared by the button and by the gap left for it. If the two differed, the button would cover the
 * text or stand off its place.
 */
const MENU_BUTTON_SIZE = 36

/**
 * `button` has the same right inset as the padding of `row` and `footer`, which puts it exactly
 * over `buttonPlace`. It spans the card's height and centers its content. With a picture,
 * `buttonBelow` starts it at 152, so it is centered in the footer only. `box-none` lets touches
 * beside the button reach the card underneath.
 */
const useStyles = themedStyles(colors => ({
  card: { overflow: 'hidden', ...panelBoxStyle(colors, radii.cardGroup) },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.lg,
    minHeight: 66,
    paddingHorizontal: space.lg,
    paddingVertical: space.md,
  },
  lit: { backgroundColor: colors.fillHover },
  icon: {
    ...centeredSquareStyle(40),
    borderRadius: radii.card,
    ...RADIUS_CURVE,
    backgroundColor: colors.fillSecondary,
  },
  stage: { height: PREVIEW_HEIGHT, backgroundColor: colors.fillSecondary },
  picture: { width: '100%', height: '100%' },
  chip: {
    position: 'absolute',
    top: space.md,
    left: space.md,
    paddingHorizontal: space.md,
    paddingVertical: space.xxs,
    borderRadius: radii.pill,
    backgroundColor: withAlpha(colors.panel, 0.92),
  },
  footer: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    minHeight: 48,
    paddingHorizontal: space.lg,
  },
  grow: { flex: 1, minWidth: 0 },
  buttonPlace: { width: MENU_BUTTON_SIZE },
  button: {
    position: 'absolute',
    top: 0,
    bottom: 0,
    right: space.lg,
    justifyContent: 'center',
    pointerEvents: 'box-none',
  },
  buttonBelow: { top: PREVIEW_HEIGHT },
  menu: { ...centeredSquareStyle(MENU_BUTTON_SIZE), borderRadius: radii.pill },
}))
