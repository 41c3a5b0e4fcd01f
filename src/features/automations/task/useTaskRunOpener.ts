// Opens the chat of a run, and marks the run as read.
import type { AutomationRun, AutomationTask } from '@tarn/shared/automations/task'
import { useConnection } from '@/features/connection/useConnection'
import { useWorkspace } from '@/features/sessions/useWorkspace'
import { openConversationFromPage } from '@/features/shell/chatNavigation'
import { useOptionalDrawerActions } from '@/features/shell/drawer/drawerActions'
import { t } from '@/i18n'
import { isRunUnread } from '@/tarn/live/automationTasks'
import type { TaskTarget } from '@/tarn/methods/automationMethods'
import { tell } from '@/ui/dialogs/dialogQueue'

/**
 * Returns a function that marks a run as read and then opens the place where its conversation is.
 * It looks for an open project first, then a Tarnbot, then a hub, and shows a message if none of
 * them fits.
 */
export function useTaskRunOpener(task: AutomationTask, targets: readonly TaskTarget[]) {
  const { command } = useConnection()
  const { routeProjects, tarnbots } = useWorkspace()
  const drawer = useOptionalDrawerActions()
  return ({ id: runId, projectId, threadId, ...run }: AutomationRun) => {
    // Not awaited, and a failure is ignored, so that opening the chat neither waits for the
    // command nor depends on it.
    if (isRunUnread({ id: runId, projectId, ...run }))
      command('automations.markRunRead', { runId, unread: false }).catch(() => {})
    // A run without a thread has no chat to open, but has been marked as read by now.
    if (!threadId) return
    if (routeProjects.some(({ id }) => id === projectId)) {
      drawer?.close()
      openConversationFromPage({
        pathname: '/project/[projectId]/session/[sessionId]',
        params: { projectId, sessionId: threadId, title: task.name },
      })
      return
    }
    // The run's own project comes first, since it may differ from the task's.
    const targetIds = [projectId, task.projectId]
    const hub = targets.find(({ id, kind }) => kind === 'hub' && targetIds.includes(id))
    // The chat of an archived Tarnbot can't be opened.
    const tarnbotId =
      targetIds.find(targetId => tarnbots.some(({ id }) => id === targetId)) ??
      targets.find(({ id, kind, canAddTasks }) => kind === 'tarnbot' && canAddTasks && targetIds.includes(id))
        ?.id
    // Past this check, a missing Tarnbot id means that there is a hub, which is what `hub!` below
    // relies on.
    if (!hub && !tarnbotId) {
      tell(t("This run's conversation is in the Tarnbot's own chat."))
      return
    }
    drawer?.close()
    openConversationFromPage(
      tarnbotId
        ? { pathname: '/tarnbot/[tarnbotId]', params: { tarnbotId } }
        : { pathname: '/hub-chat/[hubId]', params: { hubId: hub!.id } },
    )
  }
}
