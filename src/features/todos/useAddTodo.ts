// The line in which a new to-do is written. Like a message it waits on the phone until the computer has it.
import { useKeptText } from '@/features/sessions/keptFields'
import { outgoing } from '@/features/sessions/outgoing'
import { t } from '@/i18n'
import { FIELD, NEW_TODO } from '@/tarn/outgoing/drafts'
import { reportFailure } from '@/ui/dialogs/dialogQueue'
import { haptics } from '@/ui/haptics'

export function useAddTodo() {
  const [text, writeAll] = useKeptText(NEW_TODO.slice(FIELD.length))
  // What was refused comes back before what is being written. They are two to-dos: the line shows one after the other.
  const waiting = text.split('\n\n')
  const entry = waiting.pop() ?? ''
  const write = (line: string) => writeAll([...waiting, line].filter(Boolean).join('\n\n'))
  const add = () => {
    const text = entry.trim()
    if (!text) return
    haptics.send()
    const { store, drafts, outbox } = outgoing
    const added = store.together(() => {
      write('')
      drafts.flushDrafts()
      return outbox.submitMessage({ conversationId: NEW_TODO, text })
    })
    // A refused one is back in the line.
    added.catch(({ cause }: Error) => reportFailure(t('Could not add the to-do'), cause))
  }
  return { entry, write, add }
}
