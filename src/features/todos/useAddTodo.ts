// The line in which a new to-do is written. Like a message it waits on the phone until the computer has it.
import { useFieldDraft } from '@/features/sessions/fieldDrafts'
import { outgoingContent } from '@/features/sessions/outgoing'
import { t } from '@/i18n'
import { FIELD_DRAFT_PREFIX, NEW_TODO_CONVERSATION_ID } from '@/tarn/outgoing/drafts'
import { reportFailure } from '@/ui/dialogs/dialogQueue'
import { haptics } from '@/ui/haptics'

export function useNewTodoField() {
  const [text, setText] = useFieldDraft(NEW_TODO_CONVERSATION_ID.slice(FIELD_DRAFT_PREFIX.length))
  // What was refused comes back before what is being written. They are two to-dos: the line shows one after the other.
  const rejectedTodos = text.split('\n\n')
  const entry = rejectedTodos.pop() ?? ''
  const write = (line: string) => setText([...rejectedTodos, line].filter(Boolean).join('\n\n'))
  const add = () => {
    const text = entry.trim()
    if (!text) return
    haptics.send()
    const { store, drafts, outbox } = outgoingContent
    const submission = store.transaction(() => {
      write('')
      drafts.flushDrafts()
      return outbox.submitMessage({ conversationId: NEW_TODO_CONVERSATION_ID, text })
    })
    // A refused one is back in the line.
    submission.catch(({ cause }: Error) => reportFailure(t('Could not add the to-do'), cause))
  }
  return { entry, write, add }
}
