// What is pasted or dropped goes to the chat in front. It draws nothing, so that no composer is drawn anew for a sheet that
// comes to lie over it.
import { useEffect } from 'react'
import { COMPOSER_INPUT_ID } from '@/features/shell/frame/sessionLayout'
import { onFilesGiven } from '@/platform/givenFiles'
import { useInSight } from '@/ui/consent/layers'
import type { Composition } from '../composition'
import { attach } from './attach'
import { givenFiles } from './pick'

export function GivenFiles({ composition, takes }: { composition: Composition; takes: boolean }) {
  const isInFront = useInSight() && takes
  useEffect(() => {
    if (!isInFront) return
    return onFilesGiven(
      COMPOSER_INPUT_ID,
      (files, isWriting) => void attach(composition, givenFiles(files), !isWriting),
    )
  }, [composition, isInFront])
  return null
}
