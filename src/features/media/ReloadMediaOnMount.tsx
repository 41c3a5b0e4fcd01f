// Reloads the files in `children` whenever this component is mounted, because they may have changed on the computer.
import { type ReactNode, useState } from 'react'
import { FileReloadKeyContext } from './useMediaSource'

let openingCount = 0

export function ReloadMediaOnMount({ children }: { children: ReactNode }) {
  const [reloadKey] = useState(() => `opening ${++openingCount}`)
  return <FileReloadKeyContext value={reloadKey}>{children}</FileReloadKeyContext>
}
