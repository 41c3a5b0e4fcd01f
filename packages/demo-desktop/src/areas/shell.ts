// What lists show: every project and thread, and the order of the sidebar.
import type { Area } from '../service/area.ts'
import { summaryOf } from '../workspace/threadEvents.ts'
import type { Workspace } from '../workspace/workspace.ts'

/**
 * Serves the lists as a snapshot that is put together anew on each call. A subscriber first gets a
 * full snapshot and then the workspace's later events through the same `send`, so it has a state
 * to apply them to.
 */
export function shellArea(workspace: Workspace): Area {
  const snapshot = () => ({
    projects: workspace.projects.now,
    threads: workspace.allThreads().map(summaryOf),
    sidebarOrderItems: workspace.sidebar.now.items,
    sidebarOrderRevision: workspace.sidebar.now.revision,
  })
  return {
    requests: { 'orchestration.getShellSnapshot': snapshot },
    streams: {
      'orchestration.subscribeShell': (_, subscriber) => {
        subscriber.send({ kind: 'snapshot', snapshot: snapshot() })
        return workspace.follow(subscriber.send)
      },
    },
  }
}
