// How a folder and an item of the space stand in its list.
import { memo } from 'react'
import { ActivityIndicator, Image, Pressable, View } from 'react-native'
import { FileBadge } from '@/features/media/FileBadge'
import { RemoteImage } from '@/features/media/RemoteImage'
import { NamedBy } from '@/features/media/useMediaSource'
import { useT } from '@/i18n'
import { spokenTogether } from '@/i18n/spokenTogether'
import { fileKind } from '@/tarn/files/kinds'
import type { MediaRef } from '@/tarn/files/mediaRef'
import {
  kindDisplayLabel,
  type SpaceFolder,
  type SpaceItemKind,
  type SpaceItemSummary,
} from '@/tarn/space/items'
import type { PressState } from '@/ui/choices/RowButton'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { holdForMenu } from '@/ui/menus/holdForMenu'
import { AppText } from '@/ui/text/AppText'
import {
  panel,
  RADIUS_CURVE,
  radii,
  sizes,
  space,
  square,
  tabularNums,
  themedStyles,
  useColors,
  withAlpha,
} from '@/ui/theme/theme'
import { formatSpaceFolderSummary } from '../folderSummary'

const STAGE_HEIGHT = 152

export const KIND_ICONS: Readonly<Record<SpaceItemKind, IconName>> = {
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
  /** All that may lie in it could be read. */
  isWhole: boolean
  onPress: (folder: SpaceFolder) => void
}

export const SpaceFolderCard = memo(function SpaceFolderCard(props: SpaceFolderCardProps) {
  const { folder, isWhole, onPress } = props
  const t = useT()
  const styles = useStyles()
  const { inkHint, inkSecondary } = useColors()
  const summary = formatSpaceFolderSummary(folder.counts, isWhole)
  return (
    <Pressable
      role="button"
      aria-label={spokenTogether(t, folder.title, summary)}
      onPress={() => onPress(folder)}
      style={state => [styles.card, styles.row, lit(styles, state)]}
    >
      <View style={styles.icon}>
        <Icon name="folder" color={inkSecondary} />
      </View>
      <Words title={folder.title} detail={summary} />
      <Icon name="chevronRight" size={sizes.iconSm} color={inkHint} />
    </Pressable>
  )
})

/** A document that the computer was asked for. */
export function SpaceCardInMaking({ title }: { title: string }) {
  const t = useT()
  const styles = useStyles()
  return (
    <View aria-busy style={[styles.card, styles.row]}>
      <View style={styles.icon}>
        <ActivityIndicator aria-hidden size="small" />
      </View>
      <Words title={title} detail={t(kindDisplayLabel('page'))} />
    </View>
  )
}

interface SpacePreviewCardProps {
  item: SpaceItemSummary
  /** How old it is, in words. */
  timeLabel: string
  onPress: (item: SpaceItemSummary) => void
  onMenu?: (item: SpaceItemSummary) => void
}

export const SpacePreviewCard = memo(function SpacePreviewCard(props: SpacePreviewCardProps) {
  const { item, timeLabel, onPress, onMenu } = props
  const t = useT()
  const styles = useStyles()
  const { inkHint } = useColors()
  const kind = t(kindDisplayLabel(item.kind))
  const media = pictureOf(item)
  const hasPicture = item.thumbnailUri !== undefined || media !== undefined
  const openMenu = item.sourceType === 'page' && onMenu ? () => onMenu(item) : undefined
  const end = openMenu ? (
    <MenuButton title={item.title} onPress={openMenu} />
  ) : (
    <Icon name="chevronRight" size={sizes.iconSm} color={inkHint} />
  )
  return (
    <View style={styles.card}>
      <Pressable
        role="button"
        aria-label={spokenTogether(t, item.title, kind, timeLabel)}
        onPress={() => onPress(item)}
        {...(openMenu && holdForMenu(openMenu))}
        style={state => [hasPicture ? undefined : styles.row, lit(styles, state)]}
      >
        {hasPicture ? (
          <>
            <View style={styles.stage}>
              {item.thumbnailUri ? (
                <Image source={{ uri: item.thumbnailUri }} style={styles.picture} alt={item.title} />
              ) : (
                <NamedBy value={item.updatedAt}>
                  <RemoteImage mediaRef={media} label={item.title} style={styles.picture} />
                </NamedBy>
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
              {item.pinned && <Pin />}
              <AppText variant="caption" tone="muted" style={tabularNums}>
                {timeLabel}
              </AppText>
              {openMenu ? <View style={styles.buttonPlace} /> : end}
            </View>
          </>
        ) : (
          <>
            <ItemIcon item={item} />
            <Words title={item.title} detail={`${kind} · ${timeLabel}`} />
            {item.pinned && <Pin />}
            {openMenu ? <View style={styles.buttonPlace} /> : end}
          </>
        )}
      </Pressable>
      {/* Beside the card's own button: one inside another is none to a screen reader. */}
      {openMenu && <View style={[styles.button, hasPicture && styles.buttonBelow]}>{end}</View>}
    </View>
  )
})

function ItemIcon({ item: { kind, title, libraryMimeType } }: { item: SpaceItemSummary }) {
  const styles = useStyles()
  const { inkSecondary } = useColors()
  return (
    <View style={styles.icon}>
      {kind === 'file' ? (
        <FileBadge kind={fileKind(title, libraryMimeType)} size={20} />
      ) : (
        <Icon name={KIND_ICONS[kind]} color={inkSecondary} />
      )}
    </View>
  )
}

function Words({ title, detail }: { title: string; detail: string }) {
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

function Pin() {
  const { inkHint } = useColors()
  return <Icon name="pinFilled" size={14} color={inkHint} />
}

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
      style={state => [styles.menu, lit(styles, state)]}
    >
      <Icon name="more" size={18} color={inkSecondary} />
    </Pressable>
  )
}

/** A picture that only the computer has. */
function pictureOf({ sourceType, kind, libraryMediaPath, id }: SpaceItemSummary): MediaRef | undefined {
  if (sourceType !== 'library' || kind !== 'image') return undefined
  return libraryMediaPath ? { path: libraryMediaPath } : { libraryId: id }
}

const lit = (styles: ReturnType<typeof useStyles>, { pressed, hovered }: PressState) =>
  (pressed || hovered) && styles.lit

const MENU = 36

const useStyles = themedStyles(colors => ({
  card: { overflow: 'hidden', ...panel(colors, radii.cardGroup) },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.lg,
    minHeight: 66,
    paddingHorizontal: space.lg,
    paddingVertical: space.md,
  },
  lit: { backgroundColor: colors.fillHover },
  icon: { ...square(40), borderRadius: radii.card, ...RADIUS_CURVE, backgroundColor: colors.fillSecondary },
  stage: { height: STAGE_HEIGHT, backgroundColor: colors.fillSecondary },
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
  buttonPlace: { width: MENU },
  button: {
    position: 'absolute',
    top: 0,
    bottom: 0,
    right: space.lg,
    justifyContent: 'center',
    pointerEvents: 'box-none',
  },
  buttonBelow: { top: STAGE_HEIGHT },
  menu: { ...square(MENU), borderRadius: radii.pill },
}))
