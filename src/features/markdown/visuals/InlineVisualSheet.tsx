// Shows a linked visual in a sheet. The sheet is rendered next to the text, because a text can't contain a modal
// window.
import { createContext, type ReactNode, use, useState } from 'react'
import { lazyComponent } from '@/ui/lazyComponent'
import { ScrollView } from '@/ui/lists/ScrollView'
import { sheetContentStyles } from '@/ui/sheets/sheetContentStyles'
import { space } from '@/ui/theme/theme'
import { InlineVisualCard } from '../lazyMarkdownViews'
import { MarkdownFileScope } from '../markdownContexts'

const BottomSheet = lazyComponent(async () => (await import('@/ui/sheets/BottomSheet')).BottomSheet)

interface LinkedVisual {
  visualId: string
  title: string
}

export const InlineVisualOpenerContext = createContext<((visual: LinkedVisual) => void) | null>(null)

export function InlineVisualSheetHost({ children }: { children: ReactNode }) {
  // Provide the state setter itself, because it never changes. A new function would rerender every link with each
  // streamed word.
  const [visual, open] = useState<LinkedVisual | null>(null)
  const [closed, setClosed] = useState<LinkedVisual | null>(null)
  const threadId = use(MarkdownFileScope)?.threadId
  return (
    <InlineVisualOpenerContext value={open}>
      {children}
      {visual && (
        <BottomSheet open={visual !== closed} onClose={() => setClosed(visual)} title={visual.title}>
          <ScrollView style={sheetContentStyles.scroll} contentContainerStyle={{ padding: space.lg }}>
            <InlineVisualCard visualId={visual.visualId} threadId={threadId} />
          </ScrollView>
        </BottomSheet>
      )}
    </InlineVisualOpenerContext>
  )
}
