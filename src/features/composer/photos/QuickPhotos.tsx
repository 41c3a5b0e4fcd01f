// The strip of recent photos as the composer opens it, by holding its plus button.
import { type RefObject, useState } from 'react'
import { Keyboard } from 'react-native'
import { type LibraryPhoto, photoLibrary } from '@/platform/photoLibrary'
import { haptics } from '@/ui/haptics'
import { onKeyboardDidHide } from '@/ui/keyboard/keyboardHide'
import { measureAnchor, type ViewHandle } from '@/ui/menus/measureAnchor'
import type { AnchorRect } from '@/ui/menus/popoverPosition'
import { onFirstUse } from '@/ui/onFirstUse'
import { attach, removeAttachment } from '../attaching/attach'
import { pickPhotos } from '../attaching/pick'
import { RECENT_PHOTO_COUNT, recentPhoto } from '../attaching/recentPhoto'
import type { Composition } from '../composition'
import { useWritten } from '../useComposition'

// Few hold the button, and browsers have no photos to show.
const QuickPhotoPicker = onFirstUse(async () => (await import('./QuickPhotoPicker')).QuickPhotoPicker)

/**
 * What one opening shows. It stays the same while the strip is open, even if the library changes.
 */
interface Strip {
  photos: readonly LibraryPhoto[]
  composer: AnchorRect
}

/**
 * `openIn` names the chat that the strip belongs to, instead of a plain flag, so it counts as
 * closed in every other chat. `strip` outlives `close`, because the picker still draws it while it
 * fades out.
 */
export function useQuickPhotos(composition: Composition, surface: RefObject<ViewHandle | null>) {
  const [strip, setStrip] = useState<Strip | null>(null)
  const [openIn, setOpenIn] = useState<Composition | null>(null)
  return {
    strip,
    open: openIn === composition,
    close: () => setOpenIn(null),
    /** Without a library that may be read, the system's own picker comes. */
    async show(): Promise<void> {
      haptics.present()
      // An error while asking is treated like a "no" and leads to the system's picker.
      const photos = (await photoLibrary.mayRead().catch(() => false)) ? await newestPhotos() : []
      // The position is taken after the keyboard has had time to go, and not at all when there is
      // nothing to show.
      const composer = photos.length > 0 ? await measureAnchor(surface) : null
      if (!composer) return attach(composition, pickPhotos)
      setStrip({ photos, composer })
      // Set only when the photos and the position are known, so the picker doesn't open empty.
      setOpenIn(composition)
    },
  }
}

async function newestPhotos(): Promise<LibraryPhoto[]> {
  // The photos load while the keyboard goes away. If loading fails, the list is empty and the
  // caller falls back to the system's picker.
  const [photos] = await Promise.all([
    photoLibrary.newest(RECENT_PHOTO_COUNT).catch(() => []),
    keyboardGone(),
  ])
  return photos
}

const KEYBOARD_GONE_MS = 400

function keyboardGone(): Promise<void> {
  // Without a visible keyboard there is no event to wait for.
  if (!Keyboard.isVisible()) return Promise.resolve()
  return new Promise(resolve => {
    // Runs for the first of three signals and removes the other two, so no listener stays behind.
    // The timer guarantees an end after 400 ms if no event comes.
    const end = () => {
      platform.remove()
      stop()
      clearTimeout(timer)
      resolve()
    }
    const platform = Keyboard.addListener('keyboardDidHide', end)
    const stop = onKeyboardDidHide(end)
    const timer = setTimeout(end, KEYBOARD_GONE_MS)
    // Dismissed only once everything that `end` cleans up has been set up.
    Keyboard.dismiss()
  })
}

interface QuickPhotosProps extends ReturnType<typeof useQuickPhotos> {
  composition: Composition
  strip: Strip
}

export function QuickPhotos({ composition, strip, open, close }: QuickPhotosProps) {
  // Only attachments with a `photoId` are passed on as `attached`; others, such as files, get no
  // number in the strip.
  const attachments = useWritten(composition, written => written.attachments)
  return (
    <QuickPhotoPicker
      open={open}
      {...strip}
      attached={attachments.flatMap(({ photoId }) => photoId ?? [])}
      onPick={photo => {
        close()
        attach(composition, recentPhoto(photo), false)
      }}
      onUnpick={photo => {
        // Finds the attachment that came from this photo. There may be none left, and then there
        // is nothing to remove.
        const attached = attachments.find(({ photoId }) => photoId === photo.id)
        if (attached) removeAttachment(composition, attached)
      }}
      onLibrary={() => {
        close()
        attach(composition, pickPhotos, false)
      }}
      onClose={close}
    />
  )
}
