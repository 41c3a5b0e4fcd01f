// In a browser this stands for how the router learns the size of its screens (metro.config.cjs). Its own way asks before
// the first frame is painted, for which the whole page is laid out once more.
import { createContext, type ReactNode, use, useState, useSyncExternalStore } from 'react'
import { Dimensions, type LayoutChangeEvent } from 'react-native'

interface Size {
  readonly width: number
  readonly height: number
}

interface Frame {
  subscribe: (listener: () => void) => () => void
  size: () => Size
}

interface FrameSizeProviderProps {
  render: (view: { onLayout: (event: LayoutChangeEvent) => void }) => ReactNode
}

const FrameContext = createContext<Frame | null>(null)

export function FrameSizeProvider({ render }: FrameSizeProviderProps) {
  const [{ frame, onLayout }] = useState(createFrame)
  return <FrameContext value={frame}>{render({ onLayout })}</FrameContext>
}

/** Until it is known, that of the window. */
function createFrame() {
  let size: Size = Dimensions.get('window')
  const listeners = new Set<() => void>()
  const frame: Frame = {
    subscribe(listener) {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
    size: () => size,
  }
  const onLayout = ({ nativeEvent: { layout } }: LayoutChangeEvent) => {
    const { width, height } = layout
    if (width === size.width && height === size.height) return
    size = { width, height }
    for (const listener of listeners) listener()
  }
  return { frame, onLayout }
}

/** Drawn again when what is selected changes. */
export function useFrameSize<Selected>(select: (size: Size) => Selected): Selected {
  const frame = use(FrameContext)
  if (!frame) throw new Error('There is no frame to measure.')
  const read = () => select(frame.size())
  return useSyncExternalStore(frame.subscribe, read, read)
}
