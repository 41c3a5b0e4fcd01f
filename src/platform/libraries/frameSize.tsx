// Replaces the module with which the router measures its screens in browsers (see `metro.config.cjs`). The original
// measures before the first paint, which causes an additional layout of the whole page.
import { createContext, type ReactNode, use, useState, useSyncExternalStore } from 'react'
import { Dimensions, type LayoutChangeEvent } from 'react-native'

interface NavigatorSize {
  readonly width: number
  readonly height: number
}

interface Frame {
  subscribe: (listener: () => void) => () => void
  size: () => NavigatorSize
}

interface FrameSizeProviderProps {
  render: (view: { onLayout: (event: LayoutChangeEvent) => void }) => ReactNode
}

const FrameContext = createContext<Frame | null>(null)

export function FrameSizeProvider({ render }: FrameSizeProviderProps) {
  const [{ frame, onLayout }] = useState(createFrame)
  return <FrameContext value={frame}>{render({ onLayout })}</FrameContext>
}

/** The size is that of the window until the first layout is known. */
function createFrame() {
  let size: NavigatorSize = Dimensions.get('window')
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

/** The component renders again only when the selected value changes. */
export function useFrameSize<Selected>(select: (size: NavigatorSize) => Selected): Selected {
  const frame = use(FrameContext)
  if (!frame) throw new Error('There is no frame to measure.')
  const getSnapshot = () => select(frame.size())
  return useSyncExternalStore(frame.subscribe, getSnapshot, getSnapshot)
}
