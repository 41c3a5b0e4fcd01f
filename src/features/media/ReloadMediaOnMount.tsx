// Whatever is opened is looked at again: the file may have changed since a chat showed it.
import { type ReactNode, useState } from 'react'
import { FileMentionIdContext } from './useMediaSource'

let openingCount = 0

export function ReloadMediaOnMount({ children }: { children: ReactNode }) {
  const [mentionId] = useState(() => `opening ${++openingCount}`)
  return <FileMentionIdContext value={mentionId}>{children}</FileMentionIdContext>
}
