// State of the text field for new to-dos. Like a message, a new to-do waits on the phone until the computer has
// received it.
import { useState } from 'react'
import { useFieldDraft } from '@/features/sessions/fieldDrafts'
import { outgoingMessageManager } from '@/features/sessions/outgoingMessages'
import { t } from '@/i18n'
import { FIELD_DRAFT_PREFIX, NEW_TODO_FIELD_ID } from '@/tarn/outgoing/drafts'
import { reportFailure } from '@/ui/dialogs/dialogQueue'
import { haptics } from '@/ui/haptics'

export function useNewTodoDraft() {
  const [text, setText] = useFieldDraft(NEW_TODO_FIELD_ID.slice(FIELD_DRAFT_PREFIX.length))
  // The draft contains the to-dos that the computer has rejected, and then the text that the user is typing. They are
  // separated by empty lines. The field only shows the last part.
  const rejectedTodos = text.split('\n\n').filter(Boolean)
  /**
   * The draft just after the user has emptied the field. As long as the draft is the same, the field stays empty, so
   * that the user can type something else.
   */
  const [draftWhenEmptied, setDraftWhenEmptied] = useState<string | null>(null)
  const entry = text === draftWhenEmptied ? '' : (rejectedTodos.pop() ?? '')
  const draftWith = (line: string) => [...rejectedTodos, line].filter(Boolean).join('\n\n')
  const write = (line: string) => {
    setText(draftWith(line))
    setDraftWhenEmptied(line ? null : draftWith(line))
  }
  const showRejectedTodo = () => setDraftWhenEmptied(null)
  const add = () => {
    const text = entry.trim()
    if (!text) return
    haptics.send()
    const { store, drafts, outbox } = outgoingMessageManager
    const submission = store.transaction(() => {
      setText(draftWith(''))
      drafts.flushDrafts()
      return outbox.submitMessage({ conversationId: NEW_TODO_FIELD_ID, text })
    })
    // The text of a rejected to-do is already back in the draft, so only report the failure.
    submission.catch(({ cause }: Error) => reportFailure(t('Could not add the to-do'), cause))
  }
  return { entry, write, add, showRejectedTodo }
}
