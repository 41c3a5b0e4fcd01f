// One message in a room: the user's own on the right, a Tarnbot's beside its face.
import { memo, use, useMemo } from 'react'
import { Pressable, View } from 'react-native'
import { FileOpener, MarkdownFileScope } from '@/features/markdown/contexts'
import { Markdown } from '@/features/markdown/Markdown'
import { asCopied } from '@/features/markdown/text/copied'
import { FileCards } from '@/features/media/FileCards'
import { TarnbotAvatar } from '@/features/roster/TarnbotAvatar'
import { UserBubble } from '@/features/transcript/rows/UserBubble'
import { useT } from '@/i18n'
import { onceLifted } from '@/platform/onceLifted'
import type { RoomMember } from '@/tarn/adapter/records'
import { faceOfMember } from '@/tarn/tarnbots/faces'
import type { RoomEntry } from '@/tarn/tarnbots/rooms'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { readableSpeakerColor } from '@/ui/theme/contrast'
import { sizes, space, themedStyles, useColors, weights } from '@/ui/theme/theme'
import { useCopied } from '@/ui/useCopied'
import { MemberFileOpener, useMemberScope } from './memberFiles'
import { memberMentions } from './memberMentions'

export const FACE = 30
const COPIED_MS = 1500

interface RoomBubbleProps {
  entry: RoomEntry
  /** The one before it is from the same speaker. */
  joined: boolean
  members: readonly RoomMember[]
}

export const RoomBubble = memo(function RoomBubble({ entry, joined, members }: RoomBubbleProps) {
  const t = useT()
  const { own, member } = entry
  return (
    <View testID="room-line" style={{ marginTop: joined ? space.xs : 16 }}>
      {own ? (
        <OwnBubble entry={entry} members={members} />
      ) : (
        <MemberBubble entry={entry} member={member ?? gone(t('Deleted Tarnbot'))} joined={joined} />
      )}
    </View>
  )
})

/** What it said is still there. */
const gone = (name: string) => faceOfMember({ id: '', name, color: 'stone' })

function useCopying(text: string) {
  const { isCopied, copy } = useCopied(text, COPIED_MS)
  const press = async () => {
    if (text.trim() && (await copy())) haptics.success()
  }
  return { isCopied, press: () => void press() }
}

interface OwnBubbleProps {
  entry: Pick<RoomEntry, 'text' | 'files'>
  members: readonly RoomMember[]
}

export function OwnBubble({ entry, members }: OwnBubbleProps) {
  const { text, files } = entry
  const pieces = useMemo(
    () =>
      memberMentions(
        text,
        members.map(({ name }) => name),
      ),
    [text, members],
  )
  const { press } = useCopying(text)
  return (
    <View style={{ gap: space.md }}>
      {files.length > 0 && <FileCards files={files} own />}
      {text !== '' && (
        <UserBubble onHold={onceLifted(press)}>
          <AppText variant="reply" tone="ink" selectable>
            {pieces.map((piece, place) =>
              piece.isMention ? (
                // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of one text keep their order
                <AppText key={place} variant="reply" tone="accent" style={{ fontWeight: weights.medium }}>
                  {piece.text}
                </AppText>
              ) : (
                piece.text
              ),
            )}
          </AppText>
        </UserBubble>
      )}
    </View>
  )
}

interface MemberBubbleProps {
  entry: RoomEntry
  member: RoomMember
  joined: boolean
}

function MemberBubble({ entry, member, joined }: MemberBubbleProps) {
  const t = useT()
  const styles = useStyles()
  const { paper, ink } = useColors()
  const { text, files, streaming } = entry
  const openFile = use(MemberFileOpener)
  const scope = useMemberScope(member.id)
  return (
    <View style={styles.row}>
      <View style={styles.face}>
        {!joined && (
          <TarnbotAvatar
            icon={member.icon}
            color={member.color}
            size={FACE}
            cutout={paper}
            dotStatus="none"
          />
        )}
      </View>
      <View style={styles.body}>
        {!joined && (
          <View style={styles.speaker}>
            <AppText
              variant="secondary"
              numberOfLines={1}
              style={{
                flexShrink: 1,
                fontWeight: weights.medium,
                color: readableSpeakerColor(member.color, paper, ink),
              }}
            >
              {member.name}
            </AppText>
            {streaming && (
              <AppText variant="caption" tone="inkHint" numberOfLines={1} style={{ flexShrink: 0 }}>
                {t('Replying…')}
              </AppText>
            )}
          </View>
        )}
        {text !== '' && (
          <FileOpener value={(path, line) => openFile(member.id, path, line)}>
            <MarkdownFileScope value={scope}>
              <Markdown text={text} streaming={streaming} />
            </MarkdownFileScope>
          </FileOpener>
        )}
        {files.length > 0 && (
          <View style={styles.files}>
            <FileCards files={files} />
          </View>
        )}
        {!streaming && text.trim() !== '' && <CopyButton text={asCopied(text)} />}
      </View>
    </View>
  )
}

function CopyButton({ text }: { text: string }) {
  const t = useT()
  const { accent, inkHint } = useColors()
  const { isCopied, press } = useCopying(text)
  return (
    <Pressable
      role="button"
      aria-label={isCopied ? t('Copied') : t('Copy')}
      hitSlop={8}
      onPress={press}
      style={{ alignSelf: 'flex-start', paddingVertical: space.xs }}
    >
      <Icon name={isCopied ? 'check' : 'copy'} size={14} color={isCopied ? accent : inkHint} />
    </Pressable>
  )
}

const useStyles = themedStyles(() => ({
  row: { flexDirection: 'row', gap: space.md, paddingHorizontal: sizes.screenPadding },
  face: { width: FACE },
  body: { flex: 1, minWidth: 0, gap: space.xs },
  speaker: { flexDirection: 'row', alignItems: 'center', gap: space.md, minHeight: 22 },
  // They bring the margins of the page with them.
  files: { marginHorizontal: -sizes.screenPadding },
}))
