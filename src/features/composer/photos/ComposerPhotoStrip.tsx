// The composer's strip of recent photos, which opens when the user holds the plus button.
import { type RefObject, useState } from 'react'
import { Keyboard } from 'react-native'
import { type LibraryPhoto, photoLibraryApi } from '@/platform/photoLibraryApi'
import { haptics } from '@/ui/haptics'
import { onKeyboardDidHide } from '@/ui/keyboard/keyboardHide'
import { lazyComponent } from '@/ui/lazyComponent'
import { measureAnchor, type ViewHandle } from '@/ui/menus/measureAnchor'
import type { AnchorRect } from '@/ui/menus/popoverPosition'
import { pickPhotos } from '../attaching/attachmentPickers'
import { attach, removeAttachment } from '../attaching/composerAttachments'
import { createRecentPhotoPicker, RECENT_PHOTO_COUNT } from '../attaching/recentPhotoPicker'
import type { MessageComposition } from '../messageComposition'
import { useDraftValue } from '../messageCompositionHooks'

// Loaded on first use: few users hold the button, and browsers have no photo library.
const QuickPhotoPicker = lazyComponent(async () => (await import('./QuickPhotoPicker')).QuickPhotoPicker)

interface PhotoStrip {
  photos: readonly LibraryPhoto[]
  composer: AnchorRect
}

/**
 * Keeps the strip's content apart from the chat that it is open in. Closing clears only `openIn`,
 * so the photos and the position are still there for the closing animation. When the composer
 * shows another chat, `open` turns false by itself.
 */
export function useComposerPhotoStrip(
  composition: MessageComposition,
  surface: RefObject<ViewHandle | null>,
) {
  const [strip, setStrip] = useState<PhotoStrip | null>(null)
  const [openIn, setOpenIn] = useState<MessageComposition | null>(null)
  return {
    strip,
    open: openIn === composition,
    close: () => setOpenIn(null),
    /** Opens the strip. If the app can't read any photos, opens the system's photo picker instead. */
    async show(): Promise<void> {
      haptics.present()
      // A failed request counts as a refusal.
      const photos = (await photoLibraryApi.requestAccess().catch(() => false))
        ? await hideKeyboardAndLoadPhotos()
        : []
      // Measured only after the wait for the keyboard, because the composer can move when the
      // keyboard goes.
      const composer = photos.length > 0 ? await measureAnchor(surface) : null
      // One way out for four cases: no access, a failed load, an empty library, and a composer
      // that couldn't be measured.
      if (!composer) return attach(composition, pickPhotos)
      setStrip({ photos, composer })
      // This is the chat in which the button was held. If the user has changed chats during the
      // waits above, the strip doesn't open in the new one.
      setOpenIn(composition)
    },
  }
}

async function hideKeyboardAndLoadPhotos(): Promise<LibraryPhoto[]> {
  // Both run at the same time, so the wait is as long as the slower one, not the sum.
  const [photos] = await Promise.all([
    photoLibraryApi.newest(RECENT_PHOTO_COUNT).catch(() => []),
    keyboardGone(),
  ])
  return photos
}

const KEYBOARD_HIDE_TIMEOUT_MS = 400

/** Hides the keyboard. Resolves when it has disappeared, or after a timeout. */
function keyboardGone(): Promise<void> {
  // A hidden keyboard sends no event, so waiting would always last until the timeout.
  if (!Keyboard.isVisible()) return Promise.resolve()
  return new Promise(resolve => {
    // Whichever comes first, one of the two listeners or the timer, ends the wait and takes down
    // the others.
    const end = () => {
      keyboardSubscription.remove()
      stop()
      clearTimeout(timer)
      resolve()
    }
    const keyboardSubscription = Keyboard.addListener('keyboardDidHide', end)
    const stop = onKeyboardDidHide(end)
    const timer = setTimeout(end, KEYBOARD_HIDE_TIMEOUT_MS)
    // Comes last, so that both listeners and the timer exist before the event can arrive.
    Keyboard.dismiss()
  })
}

interface ComposerPhotoStripProps extends ReturnType<typeof useComposerPhotoStrip> {
  composition: MessageComposition
  strip: PhotoStrip
}

export function ComposerPhotoStrip({ composition, strip, open, close }: ComposerPhotoStripProps) {
  // Attachments without a `photoId` are left out of `attached`, so the badges number only library
  // photos: a file followed by photos A and B gives A 1 and B 2.
  const attachments = useDraftValue(composition, draft => draft.attachments)
  return (
    <QuickPhotoPicker
      open={open}
      {...strip}
      attached={attachments.flatMap(({ photoId }) => photoId ?? [])}
      onPick={photo => {
        close()
        attach(composition, createRecentPhotoPicker(photo), false)
      }}
      onUnpick={photo => {
        // The picker knows only the photo, so its attachment is looked up by id. If it is already
        // gone, nothing happens.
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
