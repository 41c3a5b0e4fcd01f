// Returns the name and source of a picture, and a function that opens it.
import { use } from 'react'
import { useT } from '@/i18n'
import { MarkdownFileScope, PicturesUseFileOpener, useFileOpener } from '../markdownContexts'
import { openInlineImage } from './openInlineImage'
import { type PictureSource, pictureDisplayName, pictureSource } from './pictureSource'

interface OpenablePicture {
  source: PictureSource
  name: string
  open: () => void
}

export function useOpenablePicture(src: string, alt: string): OpenablePicture {
  const t = useT()
  const scope = use(MarkdownFileScope)
  const openFile = useFileOpener()
  const isOpenedByScreen = use(PicturesUseFileOpener) && !scope
  const source = pictureSource(src, scope)
  // Only files have a path. Attachments and media assets leave this undefined, so they open in the
  // image viewer on every screen.
  const file = source.from === 'computer' ? source.path : undefined
  // The promise can be ignored, because `openInlineImage` catches its own errors.
  const open = () => {
    if (file !== undefined && openFile && isOpenedByScreen) openFile(file)
    else void openInlineImage(src, alt, scope)
  }
  // The fallback is for an empty name: without alternative text, "a/" has nothing after its last
  // slash.
  return { source, name: pictureDisplayName(src, alt) || t('Picture'), open }
}
