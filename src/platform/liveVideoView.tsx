// Shows a picture that changes many times per second, such as a remote screen. Frames aren't cached, because each one
// is shown only once.
import { Image } from 'expo-image'
import { useSyncExternalStore } from 'react'

/** `snapshot` returns the newest frame as a data URI. */
export interface LiveVideoSource {
  subscribe(listener: () => void): () => void
  snapshot(): string | null
}

export interface LiveVideoViewProps {
  frames: LiveVideoSource
  /** The label for screen readers. */
  label: string
}

/** Fills its container without cropping the picture. A new frame doesn't render any other component. */
export function LiveVideoView({ frames, label }: LiveVideoViewProps) {
  const uri = useSyncExternalStore(frames.subscribe, frames.snapshot)
  return (
    <Image
      source={uri ? { uri } : null}
      contentFit="contain"
      cachePolicy="none"
      transition={null}
      // Without this, screen readers skip the picture.
      accessible
      accessibilityLabel={label}
      style={FILL_STYLE}
    />
  )
}

const FILL_STYLE = { width: '100%', height: '100%' } as const
