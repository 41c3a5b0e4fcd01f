// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test } from 'vitest'
import type { Turn } from '@/tarn/conversation/conversationTypes'
import { useLiveSessionError, useReportSessionError, useSessionErrorNotice } from './sessionErrorNotices'

;(globalThis as { IS_REACT_ACT_ENVIRONMENT?: boolean }).IS_REACT_ACT_ENVIRONMENT = true

/**
 * One error notice per id, so `turn()` is a turn without errors.
 */
const turn = (...errors: string[]): Turn => ({
  id: errors.join(),
  copyText: '',
  items: errors.map(id => ({ type: 'notice', id, text: `exit code ${id}`, error: true })),
})

interface Props {
  chat: string
  busy: boolean
  turns: Turn[]
}

/** The notice for the user. `newErrorId` is the id of the new error, even if the user has dismissed it. */
let notice: ReturnType<typeof useSessionErrorNotice>
let newErrorId: string | undefined

/**
 * Reports and reads the notice in one component. The values go to module variables, where the test
 * can read them after each render.
 */
function Chat({ chat, busy, turns }: Props) {
  const error = useLiveSessionError(chat, turns, busy)
  useReportSessionError(chat, error)
  notice = useSessionErrorNotice(chat)
  newErrorId = error?.id
  return null
}

test('shows an error only if its turn was seen running, and until it is dismissed', async () => {
  const root = createRoot(document.createElement('div'))
  // Renders into the same root each time, so the hooks keep their state from one step to the next.
  // `act` also runs the effect that reports the error.
  const see = (props: Props) => act(async () => root.render(<Chat {...props} />))
  const old = turn('1')
  await see({ chat: 'a', busy: false, turns: [old] })
  expect(newErrorId).toBeUndefined()
  // Error 1 is already there when the run begins, so it counts as an earlier one and is not new
  // when the run ends.
  await see({ chat: 'a', busy: true, turns: [old] })
  await see({ chat: 'a', busy: false, turns: [old] })
  expect(newErrorId).toBeUndefined()

  await see({ chat: 'a', busy: true, turns: [old, turn()] })
  await see({ chat: 'a', busy: false, turns: [old, turn('2')] })
  expect(newErrorId).toBe('2')
  expect(notice?.text).toBe('Something went wrong on your computer.')
  await act(async () => notice?.dismiss())
  expect(notice).toBeNull()

  // The component stays mounted while the chat changes, so what was observed in chat a must not
  // carry over.
  await see({ chat: 'b', busy: false, turns: [turn('3')] })
  expect(newErrorId).toBeUndefined()
  await see({ chat: 'b', busy: true, turns: [turn('3')] })
  // Error 3 was there before the run. The last error is now 4, which makes it new.
  await see({ chat: 'b', busy: false, turns: [turn('3', '4')] })
  expect(notice).not.toBeNull()
  await act(async () => root.unmount())
})
