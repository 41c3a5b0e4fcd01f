// Lists all files of a chat, so that the user doesn't have to look for them in the transcript.
import { ActivityIndicator, View } from 'react-native'
import { useMissingContentReason } from '@/features/connection/useConnectionLine'
import { isImage, openFile, openImages } from '@/features/media/openFile'
import { ReloadMediaOnMount } from '@/features/media/ReloadMediaOnMount'
import { RemoteImage } from '@/features/media/RemoteImage'
import { useFilesFoundOnComputer } from '@/features/media/useFilesFoundOnComputer'
import { useExistingFiles } from '@/features/media/useMediaInfo'
import { useConversation, useConversationTurns } from '@/features/sessions/useConversation'
import { type TextKey, useT } from '@/i18n'
import { joinAccessibilityLabel } from '@/i18n/joinAccessibilityLabel'
import type { FileEntry, Turn } from '@/tarn/conversation/conversationTypes'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { RowButton } from '@/ui/choices/RowButton'
import { FileTypeIcon } from '@/ui/files/FileTypeIcon'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { LazyRows } from '@/ui/lists/LazyRows'
import { ScrollView } from '@/ui/lists/ScrollView'
import { BackOrCloseButton } from '@/ui/navigation/BackOrCloseButton'
import { BottomSheet } from '@/ui/sheets/BottomSheet'
import { sheetContentStyles } from '@/ui/sheets/sheetContentStyles'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centeredTextStyles'
import {
  centeredSquareStyle,
  RADIUS_CURVE,
  radii,
  sizes,
  space,
  themedStyles,
  useColors,
} from '@/ui/theme/theme'
import { SearchOlderMessagesButton } from '../SearchOlderMessagesButton'
import { type ChatFilesByOrigin, collectChatFiles, formatFileSizeAndType } from './chatFiles'

/**
 * Collects the files from the turns loaded so far, sorts them into groups by origin and opens the
 * one that is tapped. The sheet mounts its body only while open, the body reads the chat's state,
 * and `ChatFileGroups` draws from props alone what that amounts to. While older turns remain, a
 * button at the end loads them; each page changes `turns`, from which the groups are computed
 * again. Nothing is said about missing files until all turns are there.
 */
interface ChatFilesSheetProps {
  open: boolean
  onClose: () => void
  sessionId: string
}

/**
 * The body exists only while the sheet is open, so a closed sheet collects nothing. Each opening
 * also mounts `ReloadMediaOnMount` anew, which is how a file deleted in the meantime drops out of
 * the list.
 */
export function ChatFilesSheet({ open, onClose, sessionId }: ChatFilesSheetProps) {
  const t = useT()
  return (
    <BottomSheet
      open={open}
      onClose={onClose}
      title={t('Chat files')}
      maxHeight="78%"
      testID="chat-files-sheet"
      headerLeft={<BackOrCloseButton onPress={onClose} />}
    >
      {open && (
        <ReloadMediaOnMount>
          <ChatFilesSheetBody sessionId={sessionId} onClose={onClose} />
        </ReloadMediaOnMount>
      )}
    </BottomSheet>
  )
}

function ChatFilesSheetBody({ sessionId, onClose }: Pick<ChatFilesSheetProps, 'sessionId' | 'onClose'>) {
  const { known, error } = useConversation(sessionId, false)
  // Once the chat is known, its error is no longer passed on: the files that did arrive are worth
  // more here than the reason for a later failure.
  const missingReason = useMissingContentReason(known, known ? null : error)
  const { turns, hasOlder, loadOlder } = useConversationTurns(sessionId)
  // Loading means that there is neither a chat nor a reason for its absence, so the spinner stops
  // as soon as a reason is known.
  return (
    <ChatFileGroups
      turns={turns}
      isLoading={!known && missingReason === null}
      missingReason={missingReason}
      loadOlder={hasOlder ? loadOlder : undefined}
      onOpen={onClose}
    />
  )
}

/**
 * The order here is the order on the screen. The keys also select the files and become part of the
 * rows' test ids.
 */
const GROUPS: readonly { key: keyof ChatFilesByOrigin; title: TextKey }[] = [
  { key: 'uploaded', title: 'Uploaded' },
  { key: 'media', title: 'Generated media' },
  { key: 'received', title: 'Shared in replies' },
]

interface ChatFileGroupsProps {
  turns: readonly Turn[]
  /** The chat hasn't arrived from the computer yet. */
  isLoading?: boolean
  /** Why the chat can't be loaded; null if nothing is wrong. */
  missingReason?: string | null
  /** Present while the chat has turns older than `turns`. */
  loadOlder?: () => Promise<void>
  /** Called before a file opens. */
  onOpen: () => void
}

export function ChatFileGroups(props: ChatFileGroupsProps) {
  const { turns, isLoading = false, missingReason = null, loadOlder, onOpen } = props
  const t = useT()
  const styles = useStyles()
  const { inkHint } = useColors()
  const collected = collectChatFiles(turns)
  // Only the files shared in replies go through the two hooks that check them against the
  // computer. Uploads and generated media stay as collected.
  const files = { ...collected, received: useExistingFiles(useFilesFoundOnComputer(collected.received)) }
  // Filtered after that check, so a group loses its heading along with its last file. With two
  // uploads, no media and one received file that no longer exists, only "Uploaded" remains.
  const groups = GROUPS.filter(({ key }) => files[key].length > 0)
  // The position has to be the one among the images, not the row's. In a group of a.png, b.pdf and
  // c.png, tapping c.png opens [a.png, c.png] at index 1, though its row has index 2. `indexOf`
  // compares by identity, so `file` must be an object from `group` itself, not a copy.
  const open = (file: FileEntry, group: readonly FileEntry[]) => {
    haptics.selection()
    // Runs before the file opens: in the sheet this is `onClose`, so the sheet is told to close
    // first.
    onOpen()
    const images = group.filter(isImage)
    if (isImage(file)) openImages(images, images.indexOf(file))
    else openFile(file, images)
  }
  // Without groups, the folder icon is joined by a spinner while loading, or by a text once the
  // chat has no older turns. In between it stands without words, because older turns may still
  // have files, and the search button follows below. That button gets no result count, so files
  // turning up don't stop it: one tap goes on until `loadOlder` is gone, which removes the button
  // too. The id of the first turn tells it that a page has arrived.
  return (
    <ScrollView contentContainerStyle={sheetContentStyles.page}>
      {groups.length === 0 && (
        <View testID="chat-files-empty" style={styles.empty}>
          <Icon name="folder" size={32} color={inkHint} />
          {isLoading && <ActivityIndicator color={inkHint} />}
          {!isLoading && !loadOlder && (
            <AppText tone="inkSecondary" style={styles.centered}>
              {missingReason ?? t('No files or media in this chat yet.')}
            </AppText>
          )}
        </View>
      )}
      <LazyRows>
        {groups.map(({ key, title }) => (
          <View key={key} style={styles.group}>
            <AppText variant="captionMedium" tone="inkSecondary" role="heading">
              {t(title)}
            </AppText>
            <ChoiceCard>
              {files[key].map((file, i) => (
                <FileRow
                  // biome-ignore lint/suspicious/noArrayIndexKey: several files can have the same name
                  key={i}
                  testID={`chat-file-row-${key}-${i}`}
                  file={file}
                  onPress={() => open(file, files[key])}
                />
              ))}
            </ChoiceCard>
          </View>
        ))}
      </LazyRows>
      {loadOlder && <SearchOlderMessagesButton firstTurnId={turns[0]?.id} loadOlder={loadOlder} />}
    </ScrollView>
  )
}

interface FileRowProps {
  file: FileEntry
  onPress: () => void
  testID: string
}

/**
 * An image shows itself, any other file the icon of its type, both in a square of the same size so
 * that the names line up. Empty details get no line of their own; the label for screen readers
 * joins the name and the details, as the whole row is one button.
 */
function FileRow({ file, onPress, testID }: FileRowProps) {
  const t = useT()
  const styles = useStyles()
  const { inkHint } = useColors()
  const { name, ref } = file
  const details = formatFileSizeAndType(file)
  return (
    <RowButton
      role="button"
      aria-label={joinAccessibilityLabel(t, name, details)}
      testID={testID}
      onPress={onPress}
      style={styles.row}
    >
      {isImage(file) ? (
        <RemoteImage mediaRef={ref} label={name} style={styles.picture} />
      ) : (
        <View style={styles.picture}>
          <FileTypeIcon name={name} isDir={false} size={sizes.icon} />
        </View>
      )}
      <View style={styles.texts}>
        <AppText tone="ink" numberOfLines={1}>
          {name}
        </AppText>
        {details !== '' && (
          <AppText variant="caption" tone="inkSecondary" numberOfLines={1}>
            {details}
          </AppText>
        )}
      </View>
      <Icon name="chevronRight" size={sizes.iconSm} color={inkHint} />
    </RowButton>
  )
}

/**
 * Applies to the box around a file type icon as well, not only to pictures.
 */
const THUMBNAIL_SIZE = 36

/**
 * `overflow: 'hidden'` clips a picture to the rounded corners of its box. `minWidth: 0` lets the
 * texts become narrower than a long name, so the name is cut to one line instead of pushing the
 * chevron out of the row.
 */
const useStyles = themedStyles(colors => ({
  empty: { alignItems: 'center', gap: space.lg, paddingHorizontal: space.lg, paddingTop: space.xl },
  centered: CENTERED_TEXT,
  group: { gap: space.md },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.lg,
    minHeight: sizes.rowTwoLines,
    paddingHorizontal: space.lg,
  },
  picture: {
    ...centeredSquareStyle(THUMBNAIL_SIZE),
    overflow: 'hidden',
    borderRadius: radii.control,
    backgroundColor: colors.fillSecondary,
    ...RADIUS_CURVE,
  },
  texts: { flex: 1, minWidth: 0 },
}))
