// A picture that is replaced many times a second, as that of a distant screen. Each one is shown once and kept nowhere:
// in a cache of pictures it would only drive out those that come again.
import { Image } from 'expo-image'
import { useSyncExternalStore } from 'react'

/** The newest picture, as a data URI. */
export interface LiveFrameSource {
  subscribe(listener: () => void): () => void
  snapshot(): string | null
}

export interface LiveFrameViewProps {
  frames: LiveFrameSource
  /** What a screen reader calls it. */
  label: string
}

/** Fills its place, fitted whole into it. A new picture draws nothing but itself. */
export function LiveFrameView({ frames, label }: LiveFrameViewProps) {
  const uri = useSyncExternalStore(frames.subscribe, frames.snapshot)
  return (
    <Image
      source={uri ? { uri } : null}
      contentFit="contain"
      cachePolicy="none"
      transition={null}
      // Without this no screen reader finds it.
      accessible
      accessibilityLabel={label}
      style={FILL_STYLE}
    />
  )
}

const FILL_STYLE = { width: '100%', height: '100%' } as const
