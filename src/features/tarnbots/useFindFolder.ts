// A Tarnbot works in a folder of its own, for projects with theirs: a file that it names may lie in any of them.
import { useConnection } from '@/features/connection/useConnection'
import { useWorkspaceStore } from '@/features/sessions/useWorkspace'
import type { Tarnbot } from '@/tarn/adapter/records'
import { inTime, systemClock } from '@/tarn/clock'
import { isAbsoluteLocalPath } from '@/tarn/files/localPaths'
import { tooLate } from '@/tarn/link/failures'
import { useStableCallback } from '@/ui/useStableCallback'

/** The user has tapped a name and waits. */
const SOON_MS = 1000
const MOST_FOLDERS = 6

/** Where its files are looked for as long as nobody knows better. */
export const homeOfFiles = ({ projectIds, id }: Pick<Tarnbot, 'projectIds' | 'id'>) => projectIds[0] ?? id

/** The project in whose folder the file lies. */
export function useFindFolder(): (tarnbotId: string, path: string) => Promise<string> {
  const { command, connected } = useConnection()
  const workspace = useWorkspaceStore()
  return useStableCallback(async (tarnbotId, path) => {
    const tarnbot = workspace.value().allTarnbots.find(({ id }) => id === tarnbotId)
    if (!tarnbot || tarnbot.projectIds.length === 0) return tarnbotId
    const home = homeOfFiles(tarnbot)
    if (!connected || isAbsoluteLocalPath(path)) return home
    const lies = async (projectId: string) => {
      const { paths } = await command('project.resolveFiles', { projectId, paths: [path] })
      return paths[0] ? projectId : null
    }
    const folders = [tarnbotId, ...tarnbot.projectIds].slice(0, MOST_FOLDERS)
    // Where nobody can tell, it is opened as one of the Tarnbot's own, and that tells whether it is there.
    const looking = Promise.all(folders.map(projectId => lies(projectId).catch(() => null)))
    const found = await inTime(systemClock, SOON_MS, looking, tooLate).catch(() => [])
    return found.find(projectId => projectId !== null) ?? home
  })
}
