// Reloads the files in `children` whenever this component is mounted, because they may have changed on the computer.
import { type ReactNode, useState } from 'react'
import { FileReloadKeyContext } from './useMediaSource'

let mountCount = 0

export function ReloadMediaOnMount({ children }: { children: ReactNode }) {
  const [reloadKey] = useState(() => `mount ${++mountCount}`)
  return <FileReloadKeyContext value={reloadKey}>{children}</FileReloadKeyContext>
}
