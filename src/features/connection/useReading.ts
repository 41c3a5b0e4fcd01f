// What a page reads of the computer: anew whenever it is looked at.
import { useFocusEffect } from 'expo-router'
import { useCallback } from 'react'
import type { CommandName, ParamsOf, ReplyOf } from '@/tarn/methods/vocabulary'
import type { Reading } from './reading'
import { useConnected } from './useConnection'
import { useAnswer, useQuestion } from './useRemote'

export function useReading<Name extends CommandName>(
  method: Name,
  params: ParamsOf<Name>,
): Reading<ReplyOf<Name>> {
  const question = useQuestion(method, params)
  const connected = useConnected()
  useFocusEffect(
    useCallback(() => {
      if (connected) void question.look()
    }, [connected, question]),
  )
  return useAnswer(question)
}
