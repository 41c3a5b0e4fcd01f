import { type Stop, startResponseTimer } from '../clock'
import { timeoutError } from '../link/requestErrors'
import type { ComputerClient } from './computerClient'

/**
 * Sends an HTTP request, and returns what `read` returns for the response. Fails if both together take longer than
 * `timeoutMs`. Without this limit, Android would wait forever for a computer that has fallen asleep.
 */
export async function fetchWithTimeout<Result>(
  { clock, fetch }: Pick<ComputerClient['phone'], 'clock' | 'fetch'>,
  timeoutMs: number,
  url: string,
  init: RequestInit,
  read: (response: Response) => Result | Promise<Result>,
): Promise<Result> {
  const controller = new AbortController()
  let stopTimer: Stop = () => {}
  const timeout = new Promise<never>((_, reject) => {
    stopTimer = startResponseTimer(clock, timeoutMs, () => {
      reject(timeoutError())
      controller.abort()
    })
  })
  try {
    return await Promise.race([fetch(url, { ...init, signal: controller.signal }).then(read), timeout])
  } finally {
    stopTimer()
  }
}
