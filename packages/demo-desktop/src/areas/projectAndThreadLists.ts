// The data for the app's lists: all projects and threads, and the order of the sidebar.
import type { ApiEndpoints } from '../service/endpoints.ts'
import type { DesktopWorkspace } from '../workspace/desktopWorkspace.ts'
import { summarizeThread } from '../workspace/threadEvents.ts'

/**
 * Combines projects, summarized threads and the sidebar order into one snapshot, read anew from
 * the workspace on each call. A request returns it once, while the stream sends it first and then
 * passes on the workspace's events.
 */
export function projectAndThreadListEndpoints(workspace: DesktopWorkspace): ApiEndpoints {
  const snapshot = () => ({
    projects: workspace.projects.current,
    threads: workspace.allThreads().map(summarizeThread),
    sidebarOrderItems: workspace.sidebar.current.items,
    sidebarOrderRevision: workspace.sidebar.current.revision,
  })
  return {
    requests: { 'orchestration.getShellSnapshot': snapshot },
    streams: {
      'orchestration.subscribeShell': (_, subscriber) => {
        subscriber.send({ kind: 'snapshot', snapshot: snapshot() })
        return workspace.subscribe(subscriber.send)
      },
    },
  }
}
