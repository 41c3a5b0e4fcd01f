// Every text of the app shows the pictures that lie on the computer. What a picture takes is loaded with the first one.
import type { ComponentProps, ReactNode } from 'react'
import { useComputerOrigin } from '@/features/connection/useConnection'
import { ComputerOriginContext, MarkdownMediaImage } from '@/features/markdown/markdownContexts'
import { RemoteImage } from '@/features/media/RemoteImage'

const LazyRemoteImage = (props: ComponentProps<typeof RemoteImage>) => <RemoteImage {...props} />

export function MarkdownImageProvider({ children }: { children: ReactNode }) {
  return (
    <MarkdownMediaImage value={LazyRemoteImage}>
      <ComputerOriginContext value={useComputerOrigin()}>{children}</ComputerOriginContext>
    </MarkdownMediaImage>
  )
}
