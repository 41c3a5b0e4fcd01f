// One message in a room. The user's own messages are on the right, those of Tarnbots on the left, with an avatar.
import { memo, use, useMemo } from 'react'
import { Pressable, View } from 'react-native'
import { Markdown } from '@/features/markdown/Markdown'
import { FileOpener, MarkdownFileScope } from '@/features/markdown/markdownContexts'
import { removeUnrenderedMarkdown } from '@/features/markdown/text/removeUnrenderedMarkdown'
import { FileCards } from '@/features/media/FileCards'
import { FileReloadKeyContext } from '@/features/media/useMediaSource'
import { TarnbotAvatar } from '@/features/roster/TarnbotAvatar'
import { UserMessageBubble } from '@/features/transcript/rows/UserMessageBubble'
import { useT } from '@/i18n'
import { deferUntilPointerUp } from '@/platform/deferUntilPointerUp'
import type { RoomMember } from '@/tarn/adapter/workspaceCatalog'
import type { RoomEntry } from '@/tarn/tarnbots/chatRoomData'
import { faceOfMember } from '@/tarn/tarnbots/tarnbotAvatarsAndColors'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { readableSpeakerColor } from '@/ui/theme/contrast'
import { sizes, space, themedStyles, useColors, weights } from '@/ui/theme/theme'
import { useCopyToClipboard } from '@/ui/useCopyToClipboard'
import { OpenRoomMemberFileContext, useRoomMemberFileScope } from './roomMemberFiles'
import { splitAtMentions } from './splitAtMentions'

/**
 * Draws one room message and picks its layout by `own`: the user's text goes into a bubble with
 * highlighted mentions, and a member's text is rendered as Markdown beside an avatar column. Both
 * layouts show attached files as cards and share one copy routine, started by a long press on the
 * user's bubble or by a button below a member's finished reply. Member messages also provide the
 * contexts through which links and pictures inside the Markdown find that member's files.
 */
export const ROOM_MEMBER_AVATAR_SIZE = 30
const COPIED_MS = 1500

interface RoomBubbleProps {
  message: RoomEntry
  /** True if the previous message has the same sender. Avatar and name aren't repeated then. */
  isGrouped: boolean
  members: readonly RoomMember[]
}

/**
 * `memo` compares props by identity, so a row renders again when it gets a new `message` object or
 * a new `members` array, even with equal contents. A message from someone else without a `member`
 * gets a substitute face with a translated name, so `MemberBubble` can rely on having a member.
 */
export const RoomBubble = memo(function RoomBubble({ message, isGrouped, members }: RoomBubbleProps) {
  const t = useT()
  const { own, member } = message
  return (
    <View testID="room-line" style={{ marginTop: isGrouped ? space.xs : 16 }}>
      {own ? (
        <OwnMessageBubble message={message} members={members} />
      ) : (
        <MemberBubble
          message={message}
          member={member ?? createDeletedMember(t('Deleted Tarnbot'))}
          isGrouped={isGrouped}
        />
      )}
    </View>
  )
})

/** Sender of messages whose Tarnbot was deleted. */
const createDeletedMember = (name: string) => faceOfMember({ id: '', name, color: 'stone' })

/**
 * Both ways of copying use this hook, so they follow the same rules. Blank text is ignored, and
 * the haptic signal comes only after `copy` has reported success. The returned `copyText` discards
 * the promise, which lets it serve directly as a press handler.
 */
function useCopyText(text: string) {
  const { isCopied, copy } = useCopyToClipboard(text, COPIED_MS)
  const copyText = async () => {
    if (text.trim() && (await copy())) haptics.success()
  }
  return { isCopied, copyText: () => void copyText() }
}

interface OwnMessageBubbleProps {
  message: Pick<RoomEntry, 'text' | 'files'>
  members: readonly RoomMember[]
}

/**
 * Needs only the text and files of a message, so it also works for one that has no sender or id to
 * offer. Files come first, and the bubble is left out if the text is empty, so a message with only
 * files shows just its cards. Copying takes the raw `text`, not the split pieces.
 */
export function OwnMessageBubble({ message, members }: OwnMessageBubbleProps) {
  const { text, files } = message
  // Splits the text again only if `text` or the `members` array changes. Pieces that aren't
  // mentions are rendered as bare strings inside the outer `AppText`, so they take its style and
  // need no key.
  const pieces = useMemo(
    () =>
      splitAtMentions(
        text,
        members.map(({ name }) => name),
      ),
    [text, members],
  )
  const { copyText } = useCopyText(text)
  return (
    <View style={{ gap: space.md }}>
      {files.length > 0 && <FileCards files={files} own />}
      {text !== '' && (
        <UserMessageBubble onLongPress={deferUntilPointerUp(copyText)}>
          <AppText variant="reply" tone="ink" selectable>
            {pieces.map((piece, index) =>
              piece.isMention ? (
                // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of one text keep their order
                <AppText key={index} variant="reply" tone="accent" style={{ fontWeight: weights.medium }}>
                  {piece.text}
                </AppText>
              ) : (
                piece.text
              ),
            )}
          </AppText>
        </UserMessageBubble>
      )}
    </View>
  )
}

interface MemberBubbleProps {
  message: RoomEntry
  member: RoomMember
  isGrouped: boolean
}

/**
 * The avatar column keeps its width when the avatar is omitted, so grouped messages stay aligned
 * with the first one. "Replying…" is part of the name line, so a grouped message doesn't show it
 * while streaming. The copy button appears only after streaming has ended and if the text isn't
 * blank, so it never copies a half-finished reply.
 */
function MemberBubble({ message, member, isGrouped }: MemberBubbleProps) {
  const t = useT()
  const styles = useStyles()
  const { paper, ink } = useColors()
  const { id, text, files, streaming } = message
  // The opener comes from a context because the room provides it once for all rows. Each bubble
  // adds its own `member.id` to the call, since the same path can mean different files for
  // different members.
  const openFile = use(OpenRoomMemberFileContext)
  const scope = useRoomMemberFileScope(member.id)
  return (
    <View style={styles.row}>
      <View style={styles.face}>
        {!isGrouped && (
          <TarnbotAvatar
            icon={member.icon}
            color={member.color}
            size={ROOM_MEMBER_AVATAR_SIZE}
            cutout={paper}
            dotStatus="none"
          />
        )}
      </View>
      <View style={styles.body}>
        {!isGrouped && (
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
              {/* The Tarnbot may change files while it replies, so load them again when it has finished. */}
              <FileReloadKeyContext value={streaming ? `${id}:live` : id}>
                <Markdown text={text} streaming={streaming} />
              </FileReloadKeyContext>
            </MarkdownFileScope>
          </FileOpener>
        )}
        {files.length > 0 && (
          <View style={styles.files}>
            <FileCards files={files} />
          </View>
        )}
        {!streaming && text.trim() !== '' && <CopyButton text={removeUnrenderedMarkdown(text)} />}
      </View>
    </View>
  )
}

/**
 * Receives text from which unrendered Markdown was already removed. The caller checks the raw text
 * for blanks and `useCopyText` checks this one, so if nothing is left after the removal, a press
 * does nothing. `hitSlop` widens the touch area of the 14 wide icon by 8 on each side, to 30. The
 * check mark stays for as long as `isCopied` is true.
 */
function CopyButton({ text }: { text: string }) {
  const t = useT()
  const { accent, inkHint } = useColors()
  const { isCopied, copyText } = useCopyText(text)
  return (
    <Pressable
      role="button"
      aria-label={isCopied ? t('Copied') : t('Copy')}
      hitSlop={8}
      onPress={copyText}
      style={{ alignSelf: 'flex-start', paddingVertical: space.xs }}
    >
      <Icon name={isCopied ? 'check' : 'copy'} size={14} color={isCopied ? accent : inkHint} />
    </Pressable>
  )
}

/**
 * `minWidth: 0` lets the body become narrower than its content, so that a wide block in the
 * Markdown can't push the row past the screen edge.
 */
const useStyles = themedStyles(() => ({
  row: { flexDirection: 'row', gap: space.md, paddingHorizontal: sizes.screenPadding },
  face: { width: ROOM_MEMBER_AVATAR_SIZE },
  body: { flex: 1, minWidth: 0, gap: space.xs },
  speaker: { flexDirection: 'row', alignItems: 'center', gap: space.md, minHeight: 22 },
  // `FileCards` has the margins of the page, so remove them here.
  files: { marginHorizontal: -sizes.screenPadding },
}))
