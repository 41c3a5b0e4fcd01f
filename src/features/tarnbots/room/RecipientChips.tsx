// Chips to choose which members should answer the next message in a room, and a chip that names the member who asks a
// question. They include avatars, because two members can have the same name.
import { Pressable, StyleSheet, View } from 'react-native'
import { TarnbotAvatar } from '@/features/roster/TarnbotAvatar'
import { useT } from '@/i18n'
import { HorizontalScroll } from '@/platform/horizontalScroll'
import type { RoomMember } from '@/tarn/adapter/workspaceCatalog'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { LazyRows } from '@/ui/lists/LazyRows'
import { PRESSED_STYLE } from '@/ui/pressedStyle'
import { AppText } from '@/ui/text/AppText'
import { readableSpeakerColor } from '@/ui/theme/contrast'
import { radii, space, themedStyles, useColors } from '@/ui/theme/theme'

interface RecipientChipsProps {
  /** The members to choose from. */
  members: readonly RoomMember[]
  selectedIds: readonly string[]
  onChange: (memberIds: string[]) => void
}

export function RecipientChips({ members, selectedIds, onChange }: RecipientChipsProps) {
  const t = useT()
  const styles = useStyles()
  const { paper, ink, inkSecondary } = useColors()
  if (members.length === 0) return null
  return (
    <HorizontalScroll
      testID="room-recipient-chips"
      showsHorizontalScrollIndicator={false}
      style={{ flexGrow: 0 }}
      contentContainerStyle={styles.chips}
    >
      <LazyRows>
        {members.map(member => {
          const { id, name, color } = member
          const isSelected = selectedIds.includes(id)
          return (
            <Pressable
              key={id}
              role="checkbox"
              aria-label={t('Ask {name}', { name })}
              aria-checked={isSelected}
              hitSlop={6}
              onPress={() => {
                haptics.selection()
                onChange(isSelected ? selectedIds.filter(each => each !== id) : [...selectedIds, id])
              }}
              style={({ pressed }) => [
                styles.chip,
                isSelected && { borderWidth: 1, borderColor: readableSpeakerColor(color, paper, ink) },
                pressed && PRESSED_STYLE,
              ]}
            >
              <AvatarAndName member={member} />
              {isSelected && <Icon name="close" size={12} color={inkSecondary} />}
            </Pressable>
          )
        })}
      </LazyRows>
    </HorizontalScroll>
  )
}

/** Shown above a question to name the member who asks it. That member's row in the transcript may be out of view. */
export function QuestionAuthorChip({ member }: { member: RoomMember }) {
  const styles = useStyles()
  return (
    <View style={[styles.chip, styles.asker]}>
      <AvatarAndName member={member} />
    </View>
  )
}

function AvatarAndName({ member: { name, icon, color } }: { member: RoomMember }) {
  const { panel } = useColors()
  return (
    <>
      <TarnbotAvatar icon={icon} color={color} size={18} cutout={panel} dotStatus="none" />
      <AppText variant="secondary" tone="ink" numberOfLines={1} style={{ maxWidth: 160 }}>
        {name}
      </AppText>
    </>
  )
}

const useStyles = themedStyles(colors => ({
  // Aligned with the message field.
  chips: { gap: space.md, paddingVertical: space.md, paddingHorizontal: space.lg },
  chip: {
    height: 32,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.sm,
    paddingHorizontal: space.lg,
    borderRadius: radii.pill,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: colors.hairline,
    backgroundColor: colors.panel,
  },
  asker: { alignSelf: 'flex-start', marginLeft: space.lg, marginBottom: space.md },
}))
