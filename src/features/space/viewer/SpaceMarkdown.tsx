// A text of the space, with the pictures of its computer.

import { useComputerOrigin } from '@/features/connection/useConnection'
import { MarkdownComputerOrigin, MarkdownMediaImage } from '@/features/markdown/contexts'
import { Markdown } from '@/features/markdown/Markdown'
import { RemoteImage } from '@/features/media/RemoteImage'

export function SpaceMarkdown({ text }: { text: string }) {
  return (
    <MarkdownMediaImage value={RemoteImage}>
      <MarkdownComputerOrigin value={useComputerOrigin()}>
        <Markdown text={text} />
      </MarkdownComputerOrigin>
    </MarkdownMediaImage>
  )
}
