// Rows below the last message of a room. They show what its members are doing.
import type { ReactNode } from 'react'
import { StyleSheet, View } from 'react-native'
import { TarnbotAvatar } from '@/features/roster/TarnbotAvatar'
import { useT } from '@/i18n'
import type { RoomMember } from '@/tarn/adapter/workspaceCatalog'
import type { RoomDelivery } from '@/tarn/tarnbots/chatRoomData'
import { PillButton } from '@/ui/forms/PillButton'
import { Shimmer } from '@/ui/shimmer/Shimmer'
import { AppText } from '@/ui/text/AppText'
import {
  type Palette,
  panelBoxStyle,
  radii,
  sizes,
  space,
  themedStyles,
  useColors,
  withAlpha,
} from '@/ui/theme/theme'
import { tarnbotErrorText } from '../tarnbotTexts'

/**
 * Draws one status row per member below the messages of a room: one kind for replies that are due
 * or have failed, another for paused members with a button to resume them. Both pass their pill
 * and extras to a shared row layout, which adds the avatar and name. For replies, this table turns
 * the state into the pill's label and tone. The labels are translation keys, so they go through
 * `t` before they are shown.
 */
const STATE_PILLS = {
  running: { label: 'Working', tone: 'accent' },
  waiting: { label: 'Waiting for you', tone: 'caution' },
  queued: { label: 'Queued', tone: 'inkSecondary' },
  failed: { label: 'Failed', tone: 'danger' },
} as const

/** A member who still has to reply, or whose reply has failed. */
export function DeliveryLine({ delivery }: { delivery: RoomDelivery }) {
  const t = useT()
  const styles = useStyles()
  // Only `running` and `failed` add a second line; for `waiting` and `queued` the pill says
  // enough. `error` is handed over as both code and message.
  const { member, state, error } = delivery
  const { label, tone } = STATE_PILLS[state]
  return (
    <MemberRow
      testID={`room-delivery-${member.id}-${state}`}
      member={member}
      working={state === 'running'}
      pill={<Pill tone={tone}>{t(label)}</Pill>}
    >
      {state === 'running' && (
        <Shimmer style={styles.working}>{t('{name} is replying…', { name: member.name })}</Shimmer>
      )}
      {state === 'failed' && (
        <AppText variant="secondary" tone="caution">
          {t('{name} couldn’t reply. {reason}', {
            name: member.name,
            reason: tarnbotErrorText({ code: error, message: error }),
          })}
        </AppText>
      )}
    </MemberRow>
  )
}

/**
 * `resuming` disables the button, so a second press can't call `onResume` again while the first is
 * in progress. The parent keeps this state; the row only reports the member's id.
 */
interface HeldMemberRowProps {
  pausedMember: RoomMember
  resuming: boolean
  onResume: (memberId: string) => void
}

/** A member who doesn't reply until the user presses "Resume". */
export function HeldMemberRow({ pausedMember, resuming, onResume }: HeldMemberRowProps) {
  const t = useT()
  // The label is used twice: as the visible text and, joined with the name, for screen readers.
  // With several paused members the buttons look the same, but are read out as "Resume · Ada" and
  // so on.
  const label = t({ en: 'Resume', zh: '恢复' })
  return (
    <MemberRow
      testID={`room-held-${pausedMember.id}`}
      member={pausedMember}
      pill={<Pill tone="inkSecondary">{t('Paused')}</Pill>}
      end={
        <PillButton
          testID={`resume-member-${pausedMember.id}`}
          label={label}
          accessibilityLabel={`${label} · ${pausedMember.name}`}
          disabled={resuming}
          onPress={() => onResume(pausedMember.id)}
        />
      }
    />
  )
}

interface MemberRowProps {
  testID: string
  member: RoomMember
  working?: boolean
  pill: ReactNode
  end?: ReactNode
  /** The second line. */
  children?: ReactNode
}

/**
 * `children` go below the name, inside the column that takes the free width. `end` is placed after
 * that column, so it stays at the right edge and is centered over both lines. A long name is cut
 * to one line.
 */
function MemberRow({ testID, member, working = false, pill, end, children }: MemberRowProps) {
  const styles = useStyles()
  const { paper } = useColors()
  return (
    <View testID={testID} style={styles.row}>
      <TarnbotAvatar
        icon={member.icon}
        color={member.color}
        size={24}
        cutout={paper}
        status={working ? 'working' : 'idle'}
        dotStatus="none"
      />
      <View style={styles.texts}>
        <View style={styles.line}>
          <AppText variant="uiMedium" tone="ink" numberOfLines={1} style={{ flexShrink: 1 }}>
            {member.name}
          </AppText>
          {pill}
        </View>
        {children}
      </View>
      {end}
    </View>
  )
}

function Pill({ tone, children }: { tone: keyof Palette; children: string }) {
  const styles = useStyles()
  const colors = useColors()
  // Most tones tint the background with 13% of their own color, so `running` gets a pale accent.
  // `inkSecondary`, used for queued and paused members, takes the neutral fill instead.
  const background = tone === 'inkSecondary' ? colors.fillSecondary : withAlpha(colors[tone], 0.13)
  return (
    <View style={[styles.pill, { backgroundColor: background }]}>
      <AppText variant="caption" tone={tone}>
        {children}
      </AppText>
    </View>
  )
}

/**
 * `borderWidth` has to follow the spread of `panelBoxStyle`, because later keys win and the
 * hairline would otherwise give way to any width set there.
 */
const useStyles = themedStyles(colors => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.lg,
    marginTop: space.lg,
    marginHorizontal: sizes.screenPadding,
    paddingVertical: space.md,
    paddingHorizontal: space.lg,
    ...panelBoxStyle(colors),
    borderWidth: StyleSheet.hairlineWidth,
  },
  texts: { flex: 1, gap: 2 },
  line: { flexDirection: 'row', alignItems: 'center', gap: space.md },
  pill: { paddingVertical: 2, paddingHorizontal: space.md, borderRadius: radii.pill },
  working: { color: colors.inkSecondary },
}))
