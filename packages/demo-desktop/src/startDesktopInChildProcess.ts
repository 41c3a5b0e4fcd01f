// Runs a demo desktop in a separate process, and forwards method calls to it.
import { type ChildProcess, fork } from 'node:child_process'
import path from 'node:path'
import type { DemoDesktop, DemoDesktopOptions } from './demoDesktop.ts'

/** A method call for the other process. The first call, with id 0, starts the desktop. */
export interface DesktopMethodCall {
  id: number
  method: string
  args: unknown[]
}

export interface DesktopMethodResponse {
  id: number
  value?: unknown
  /** The error message, if the method has failed. */
  failed?: string
}

/**
 * Processes whose desktop was closed. The next desktop uses one of them, because a new process needs a second to load
 * its modules.
 */
const idleProcesses: ChildProcess[] = []

function forkProcess(): ChildProcess {
  return fork(path.join(import.meta.dirname, 'ownProcess.ts'), { serialization: 'advanced', execArgv: [] })
}

export async function startDesktopInChildProcess(options: DemoDesktopOptions): Promise<DemoDesktop> {
  const child = idleProcesses.pop() ?? forkProcess()
  child.ref()
  child.channel?.ref()
  const calls = new Map<number, (reply: DesktopMethodResponse) => void>()
  let nextId = 0
  child.on('message', (reply: DesktopMethodResponse) => {
    calls.get(reply.id)?.(reply)
    calls.delete(reply.id)
  })
  const ended = new Promise<void>(resolve => {
    child.on('exit', () => {
      for (const [id, settle] of calls) settle({ id, failed: 'The demo desktop has ended.' })
      resolve()
    })
  })
  const call = (method: string, args: unknown[]) =>
    new Promise<unknown>((resolve, reject) => {
      const id = nextId++
      calls.set(id, ({ value, failed }) =>
        failed === undefined ? resolve(value) : reject(new Error(failed)),
      )
      child.send({ id, method, args } satisfies DesktopMethodCall)
    })

  const { ownProcess: _, ...startOptions } = options
  const address = await call('start', [startOptions]).catch(error => {
    child.disconnect()
    throw error
  })
  const close = async () => {
    await call('close', [])
    child.removeAllListeners('message').removeAllListeners('exit')
    // Don't let the idle process keep this one running.
    child.unref()
    child.channel?.unref()
    idleProcesses.push(child)
  }
  const kill = async () => {
    child.kill('SIGKILL')
    await ended
  }
  // Each property becomes a method call to the other process. This works because all methods are asynchronous and take
  // plain data.
  return new Proxy({ ...(address as Pick<DemoDesktop, 'origin' | 'port'>), close, kill } as DemoDesktop, {
    get(target, property) {
      // `then` must stay undefined. Otherwise `await` would treat the desktop as a promise.
      if (property in target || property === 'then' || typeof property === 'symbol')
        return Reflect.get(target, property)
      return (...args: unknown[]) => call(property, args)
    },
  })
}
