// Reloads the files in `children` whenever this component is mounted, because they may have changed on the computer.
import { type ReactNode, useState } from 'react'
import { FileMentionIdContext } from './useMediaSource'

let openingCount = 0

export function ReloadMediaOnMount({ children }: { children: ReactNode }) {
  const [mentionId] = useState(() => `opening ${++openingCount}`)
  return <FileMentionIdContext value={mentionId}>{children}</FileMentionIdContext>
}
