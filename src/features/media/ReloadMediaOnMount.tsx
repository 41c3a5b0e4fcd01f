// Reloads the files in `children` whenever this component is mounted, because they may have changed on the computer.
import { type ReactNode, useState } from 'react'
import { FileReloadKeyContext } from './useMediaSource'

let mountCount = 0

interface ReloadMediaOnMountProps {
  /** The files are also reloaded whenever this number changes. Default 0. */
  version?: number
  children: ReactNode
}

export function ReloadMediaOnMount({ version = 0, children }: ReloadMediaOnMountProps) {
  const [mountKey] = useState(() => `mount ${++mountCount}`)
  return <FileReloadKeyContext value={`${mountKey}:${version}`}>{children}</FileReloadKeyContext>
}

/** Counts how often the content has changed since it first loaded. */
export function useContentVersion(content: unknown): number {
  const [last, setLast] = useState({ content, version: 0 })
  if (content !== last.content) setLast({ content, version: last.version + Number(last.content !== null) })
  return last.version
}
