// Asks for a chat's new title.
import type { SessionOperations } from '@/features/sessions/useWorkspace'
import { t } from '@/i18n'
import type { SessionSummary } from '@/tarn/adapter/records'
import { tell } from '@/ui/dialogs/dialogQueue'
import { promptText } from '@/ui/dialogs/promptState'

/**
 * Prompts with the current title, leaves the chat alone if the answer is empty or unchanged, and
 * tells the user of a failed rename instead of rejecting to the caller.
 */
export async function renameChat(
  session: SessionSummary,
  { renameSession }: Pick<SessionOperations, 'renameSession'>,
): Promise<void> {
  const title = await promptText({ title: t('Rename chat'), initial: session.title, confirm: t('Rename') })
  if (!title || title === session.title) return
  await renameSession(session, title).catch(failure => tell(t('Could not rename the chat'), failure))
}
