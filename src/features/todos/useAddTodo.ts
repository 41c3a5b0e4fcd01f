// The line in which a new to-do is written.
import { useRef, useState } from 'react'
import { makeCommandId } from '@/features/connection/thisPhone'
import { useConnection } from '@/features/connection/useConnection'
import { t } from '@/i18n'
import { reportFailure } from '@/ui/dialogs/dialogQueue'
import { haptics } from '@/ui/haptics'

export function useAddTodo() {
  const { command } = useConnection()
  const [entry, setEntry] = useState('')
  // One that failed may have arrived all the same: written again, it is the same to-do.
  const failed = useRef(new Map<string, string>())

  const add = async () => {
    const title = entry.trim()
    if (!title) return
    haptics.send()
    setEntry('')
    const commandId = failed.current.get(title) ?? makeCommandId()
    failed.current.delete(title)
    try {
      await command('todos.add', { title }, commandId)
    } catch (failure) {
      failed.current.set(title, commandId)
      // What was written since stays.
      setEntry(now => now || title)
      reportFailure(t('Could not add the to-do'), failure)
    }
  }
  const write = (text: string) => {
    // Whoever clears the field has seen the to-do in the list, or gave it up: the same words are a new one.
    if (!text) failed.current.clear()
    setEntry(text)
  }
  return { entry, write, add }
}
