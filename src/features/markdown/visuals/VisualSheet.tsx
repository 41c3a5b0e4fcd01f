// Shows the visual of a link in a sheet. It stands beside the text, not in it: text can't hold a window.
import { createContext, lazy, type ReactNode, Suspense, use, useState } from 'react'
import { View } from 'react-native'
import { space } from '@/ui/theme/theme'
import { MarkdownFileScope } from '../contexts'
import { InlineVisualCard } from '../lazyViews'

const BottomSheet = lazy(() =>
  import('@/ui/sheets/BottomSheet').then(module => ({ default: module.BottomSheet })),
)

interface LinkedVisual {
  visualId: string
  title: string
}

export const VisualSheetOpener = createContext<((visual: LinkedVisual) => void) | null>(null)

export function VisualSheetHost({ children }: { children: ReactNode }) {
  // The setter itself is handed down: a new function would redraw every link with every streamed word.
  const [visual, open] = useState<LinkedVisual | null>(null)
  const [closed, setClosed] = useState<LinkedVisual | null>(null)
  const threadId = use(MarkdownFileScope)?.threadId
  return (
    <VisualSheetOpener value={open}>
      {children}
      {visual && (
        <Suspense fallback={null}>
          <BottomSheet open={visual !== closed} onClose={() => setClosed(visual)} title={visual.title}>
            <View style={{ padding: space.lg }}>
              <InlineVisualCard visualId={visual.visualId} threadId={threadId} />
            </View>
          </BottomSheet>
        </Suspense>
      )}
    </VisualSheetOpener>
  )
}
