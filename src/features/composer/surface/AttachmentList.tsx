// The attachments of the message, side by side above its text.
import { View } from 'react-native'
import { t } from '@/i18n'
import { HorizontalScroll } from '@/platform/horizontalScroll'
import type { Attachment } from '@/tarn/outgoing/attachments'
import { LazyRows } from '@/ui/lists/LazyRows'
import { AppText } from '@/ui/text/AppText'
import { space } from '@/ui/theme/theme'
import { removeAttachment, sendOriginal, startAttachmentUploads } from '../attaching/composerAttachments'
import type { MessageComposition } from '../messageComposition'
import {
  useAttachmentUploadState,
  useDraftValue,
  useMessageCompositionState,
  useUploadingAttachmentCount,
} from '../messageCompositionHooks'
import { AttachmentChip } from './AttachmentChip'

/**
 * Draws the attachments of a draft in a horizontally scrolling strip of fixed height, or nothing
 * while there are none. The strip reads the list of attachments and the state of the composition,
 * and each chip looks up the upload state of its own attachment by id. Removing, retrying and
 * sending the original all go to the attaching functions, which get the composition passed in.
 * While the message waits for its files, a line with the number of running uploads follows the
 * last chip.
 */
export function AttachmentList({ composition }: { composition: MessageComposition }) {
  const attachments = useDraftValue(composition, draft => draft.attachments)
  const { waitingForFiles } = useMessageCompositionState(composition)
  // Stays below the hooks, because React needs the same hooks to run on every render.
  if (attachments.length === 0) return null
  return (
    <HorizontalScroll
      showsHorizontalScrollIndicator={false}
      style={{ height: 76, flexGrow: 0 }}
      contentContainerStyle={{ paddingHorizontal: space.xl, gap: space.md, alignItems: 'center' }}
    >
      <LazyRows>
        {attachments.map(attachment => (
          <Chip key={attachment.id} composition={composition} attachment={attachment} />
        ))}
      </LazyRows>
      {waitingForFiles && <WaitingMessage attachments={attachments} />}
    </HorizontalScroll>
  )
}

/** A separate component, so that upload progress renders only the chip of that file. */
function Chip({ composition, attachment }: { composition: MessageComposition; attachment: Attachment }) {
  // Without an `original`, `onOriginal` gets that falsy value instead of a function.
  return (
    <AttachmentChip
      attachment={attachment}
      state={useAttachmentUploadState(attachment.id)}
      onRemove={() => removeAttachment(composition, attachment)}
      // Retry all failed uploads, because they probably failed for the same reason.
      onRetry={() => startAttachmentUploads(composition, true)}
      onOriginal={attachment.original && (() => sendOriginal(composition, attachment))}
    />
  )
}

function WaitingMessage({ attachments }: { attachments: readonly Attachment[] }) {
  // The count can reach 0 while `waitingForFiles` is still set. `Math.max` then keeps the text at
  // 1, and a count of 3 stays 3.
  const uploadingCount = useUploadingAttachmentCount(attachments.map(({ id }) => id))
  return (
    <View aria-live="polite" style={{ maxWidth: 200 }}>
      <AppText variant="caption" tone="muted" numberOfLines={2}>
        {t('Sending once {n} uploads finish…', { n: Math.max(1, uploadingCount) })}
      </AppText>
    </View>
  )
}
