// Lets all texts in the workspace show pictures that are stored on the computer. The code for pictures is only loaded
// when the first one is rendered.
import type { ComponentProps, ReactNode } from 'react'
import { useComputerWebOrigin } from '@/features/connection/useConnection'
import { ComputerWebOriginContext, MarkdownMediaImage } from '@/features/markdown/markdownContexts'
import { RemoteImage } from '@/features/media/RemoteImage'

/** Loads the module of `RemoteImage` with the first picture. Passing `RemoteImage` itself would load it at once. */
const LazyRemoteImage = (props: ComponentProps<typeof RemoteImage>) => <RemoteImage {...props} />

export function MarkdownImageRendererProvider({ children }: { children: ReactNode }) {
  return (
    <MarkdownMediaImage value={LazyRemoteImage}>
      <ComputerWebOriginContext value={useComputerWebOrigin()}>{children}</ComputerWebOriginContext>
    </MarkdownMediaImage>
  )
}
