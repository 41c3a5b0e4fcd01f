// Whom the next message into a room asks. Their faces tell two of one name apart.
import { Pressable, StyleSheet, View } from 'react-native'
import { TarnbotAvatar } from '@/features/roster/TarnbotAvatar'
import { useT } from '@/i18n'
import { SideScroll } from '@/platform/sideScroll'
import type { RoomMember } from '@/tarn/adapter/records'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { Rows } from '@/ui/lists/Rows'
import { PRESSED } from '@/ui/pressed'
import { AppText } from '@/ui/text/AppText'
import { readableSpeakerColor } from '@/ui/theme/contrast'
import { radii, space, themedStyles, useColors } from '@/ui/theme/theme'

interface RecipientChipsProps {
  /** Who can be asked with a tap. */
  members: readonly RoomMember[]
  picked: readonly string[]
  onPick: (memberIds: string[]) => void
}

export function RecipientChips({ members, picked, onPick }: RecipientChipsProps) {
  const t = useT()
  const styles = useStyles()
  const { paper, ink, inkSecondary } = useColors()
  if (members.length === 0) return null
  return (
    <SideScroll
      testID="room-recipient-chips"
      showsHorizontalScrollIndicator={false}
      style={{ flexGrow: 0 }}
      contentContainerStyle={styles.chips}
    >
      <Rows>
        {members.map(member => {
          const { id, name, color } = member
          const isPicked = picked.includes(id)
          return (
            <Pressable
              key={id}
              role="checkbox"
              aria-label={t('Ask {name}', { name })}
              aria-checked={isPicked}
              hitSlop={6}
              onPress={() => {
                haptics.selection()
                onPick(isPicked ? picked.filter(each => each !== id) : [...picked, id])
              }}
              style={({ pressed }) => [
                styles.chip,
                isPicked && { borderWidth: 1, borderColor: readableSpeakerColor(color, paper, ink) },
                pressed && PRESSED,
              ]}
            >
              <FaceAndName member={member} />
              {isPicked && <Icon name="close" size={12} color={inkSecondary} />}
            </Pressable>
          )
        })}
      </Rows>
    </SideScroll>
  )
}

/** Above a question: whoever reads further up doesn't see who waits. */
export function Asker({ member }: { member: RoomMember }) {
  const styles = useStyles()
  return (
    <View style={[styles.chip, styles.asker]}>
      <FaceAndName member={member} />
    </View>
  )
}

function FaceAndName({ member: { name, icon, color } }: { member: RoomMember }) {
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
  // In line with the message field.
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
