// For what is made on the computer: the same wishes, sent again after a failure, are the same command, so that it is
// made once.
import { useRef } from 'react'
import { makeCommandId } from './thisPhone'

/** The function gives a new id whenever it is asked for other wishes than the last time. */
export function useSameCommandId(): (wishes: unknown) => string {
  const last = useRef({ wishes: '', commandId: '' })
  return wishes => {
    const key = JSON.stringify(wishes)
    if (last.current.wishes !== key) last.current = { wishes: key, commandId: makeCommandId() }
    return last.current.commandId
  }
}
