// Examples of navigation after waiting. `lateMoves` must report exactly the lines that end with "late".
import { router } from 'expo-router'
import { useEffect } from 'react'
import { ask } from '@/ui/dialogs/dialogQueue'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { guardNavigation } from '@/ui/navigation/navigateIfStillOnPage'
import { useOneAtATime } from '@/ui/useOneAtATime'
import { useStableCallback } from '@/ui/useStableCallback'
import { openNewChat } from '../chatNavigation'

interface Props {
  wait: () => Promise<unknown>
  onDone?: () => void
}

/**
 * The navigation is one call further down, so calling `leave` counts only because the function it
 * reaches navigates.
 */
const leave = () => leaveScreen()

/** Here, the callback is passed on through several functions. */
function useSave(onSaved: () => void) {
  const { run } = useOneAtATime()
  return ({ wait }: Props) =>
    run('', async () => {
      // Whatever is passed as `onSaved` runs after this wait, so the report belongs to the place
      // that hands it in.
      await wait()
      onSaved()
    })
}
const createActions = ({ open, wait }: { open: () => void; wait: Props['wait'] }) => ({
  // A callback of `then` counts as waiting, even without an `await`.
  fork: () => wait().then(() => open()),
})
function Sheet({ wait, onDone }: Props) {
  useEffect(() => {
    // `onDone` is handed over without being called here, so the arrow that `Page` passes for it is
    // what runs late.
    wait().finally(onDone)
  })
  return null
}

export function Page({ wait }: Props) {
  const open = useStableCallback(() => router.push('/'))
  const save = useSave(leaveScreen) // late
  const remove = async () => {
    // Waiting for `ask` doesn't count, and the other wait only follows, so leaving here isn't
    // late.
    if (!(await ask({ title: '', confirm: '' }))) return leaveScreen()
    await wait()
    leave() // late
  }
  // Only 'slow' waits. The branches exclude each other, so `openNewChat` never follows the wait.
  const choose = async (kind: 'slow' | 'quick') => {
    if (kind === 'slow') await wait()
    else openNewChat()
  }
  const settle = async () => {
    // Has to be taken before the wait; that is what allows both calls inside `ifStillHere`.
    const ifStillHere = guardNavigation()
    await wait()
    ifStillHere(() => {
      leaveScreen()
      openNewChat()
    })
    const tooLate = guardNavigation() // late
    tooLate(leaveScreen)
  }
  useEffect(() => {
    setTimeout(leaveScreen, 800) // late
  })
  const { fork } = createActions({
    wait,
    open, // late
  })
  useEffect(() => void [save, remove, choose, settle, fork])
  return <Sheet wait={wait} onDone={() => router.replace('/')} /> // late
}
