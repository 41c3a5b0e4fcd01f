// Ways in which a late answer can move the user. Each that ends with "late" has to be found, and no other.
import { router } from 'expo-router'
import { useEffect } from 'react'
import { ask } from '@/ui/dialogs/dialogQueue'
import { fromHere } from '@/ui/navigation/fromHere'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { useOneAtATime } from '@/ui/useOneAtATime'
import { useStableCallback } from '@/ui/useStableCallback'
import { openNewChat } from '../navigate'

interface Props {
  wait: () => Promise<unknown>
  onDone?: () => void
}

const leave = () => leaveScreen()

/** The callback goes through the hands of three. */
function useSaving(onSaved: () => void) {
  const { run } = useOneAtATime()
  return ({ wait }: Props) =>
    run('', async () => {
      await wait()
      onSaved()
    })
}
const actionsOn = ({ open, wait }: { open: () => void; wait: Props['wait'] }) => ({
  fork: () => wait().then(() => open()),
})
function Sheet({ wait, onDone }: Props) {
  useEffect(() => {
    wait().finally(onDone)
  })
  return null
}

export function Page({ wait }: Props) {
  const open = useStableCallback(() => router.push('/'))
  const save = useSaving(leaveScreen) // late
  const remove = async () => {
    if (!(await ask({ title: '', confirm: '' }))) return leaveScreen()
    await wait()
    leave() // late
  }
  const choose = async (kind: 'slow' | 'quick') => {
    if (kind === 'slow') await wait()
    else openNewChat()
  }
  const settle = async () => {
    const goOn = fromHere()
    await wait()
    goOn(() => {
      leaveScreen()
      openNewChat()
    })
    const tooLate = fromHere() // late
    tooLate(leaveScreen)
  }
  useEffect(() => {
    setTimeout(leaveScreen, 800) // late
  })
  const { fork } = actionsOn({
    wait,
    open, // late
  })
  useEffect(() => void [save, remove, choose, settle, fork])
  return <Sheet wait={wait} onDone={() => router.replace('/')} /> // late
}
