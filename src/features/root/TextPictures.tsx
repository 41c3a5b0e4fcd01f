// Every text of the app shows the pictures that lie on the computer. What a picture takes is loaded with the first one.
import type { ComponentProps, ReactNode } from 'react'
import { useComputerOrigin } from '@/features/connection/useConnection'
import { MarkdownComputerOrigin, MarkdownMediaImage } from '@/features/markdown/contexts'
import { RemoteImage } from '@/features/media/RemoteImage'

const DrawnPicture = (props: ComponentProps<typeof RemoteImage>) => <RemoteImage {...props} />

export function TextPictures({ children }: { children: ReactNode }) {
  return (
    <MarkdownMediaImage value={DrawnPicture}>
      <MarkdownComputerOrigin value={useComputerOrigin()}>{children}</MarkdownComputerOrigin>
    </MarkdownMediaImage>
  )
}
