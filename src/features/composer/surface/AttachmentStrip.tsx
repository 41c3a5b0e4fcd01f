// The files of the message, side by side above its text.
import { View } from 'react-native'
import { t } from '@/i18n'
import { SideScroll } from '@/platform/sideScroll'
import type { Attachment } from '@/tarn/outgoing/attachments'
import { Rows } from '@/ui/lists/Rows'
import { AppText } from '@/ui/text/AppText'
import { space } from '@/ui/theme/theme'
import { removeAttachment, sendOriginal, uploadAhead } from '../attaching/attach'
import type { Composition } from '../composition'
import { useCompositionState, useUploadState, useUploadsLeft, useWritten } from '../useComposition'
import { AttachmentChip } from './AttachmentChip'

/**
 * Shows the written message's attachments as a row of chips that scrolls sideways, and takes no
 * height when the list is empty. The list and the waiting flag are read here, while the upload
 * state is read inside each chip by attachment id. The chips' callbacks hand the composition to
 * the attaching functions, and a retry restarts uploads for the composition, not just for one
 * chip. The waiting line is mounted only while `waiting` is set, so uploads are counted only then.
 */
export function AttachmentStrip({ composition }: { composition: Composition }) {
  const attachments = useWritten(composition, written => written.attachments)
  const { waiting } = useCompositionState(composition)
  // Must come after both hooks: returning before one of them would change the number of hooks
  // between renders.
  if (attachments.length === 0) return null
  return (
    <SideScroll
      showsHorizontalScrollIndicator={false}
      style={{ height: 76, flexGrow: 0 }}
      contentContainerStyle={{ paddingHorizontal: space.xl, gap: space.md, alignItems: 'center' }}
    >
      <Rows>
        {attachments.map(attachment => (
          <Chip key={attachment.id} composition={composition} attachment={attachment} />
        ))}
      </Rows>
      {waiting && <WaitingLine attachments={attachments} />}
    </SideScroll>
  )
}

/** Drawn again with every step of its own upload, and of no other. */
function Chip({ composition, attachment }: { composition: Composition; attachment: Attachment }) {
  // `onOriginal` is a function only if the attachment has an `original`.
  return (
    <AttachmentChip
      attachment={attachment}
      state={useUploadState(attachment.id)}
      onRemove={() => removeAttachment(composition, attachment)}
      // What one failed on, others did as well.
      onRetry={() => uploadAhead(composition, true)}
      onOriginal={attachment.original && (() => sendOriginal(composition, attachment))}
    />
  )
}

function WaitingLine({ attachments }: { attachments: readonly Attachment[] }) {
  // May be 0 for a moment while `waiting` still holds, so the text below shows at least 1.
  const left = useUploadsLeft(attachments.map(({ id }) => id))
  return (
    <View aria-live="polite" style={{ maxWidth: 200 }}>
      <AppText variant="caption" tone="muted" numberOfLines={2}>
        {t('Sending once {n} uploads finish…', { n: Math.max(1, left) })}
      </AppText>
    </View>
  )
}
