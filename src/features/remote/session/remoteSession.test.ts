// A person at a phone, a computer with a screen and an agent with a browser, over a real network.
import { type DemoDesktop, startDemoDesktop } from '@tarn/demo-desktop'
import { afterEach, beforeEach, describe, expect, test } from 'vitest'
import type { Stop } from '@/tarn/clock'
import { systemClock } from '@/tarn/clock'
import { nodeNetwork } from '@/tarn/link/nodeNetwork'
import type { RemoteSession } from '@/tarn/remote/session/RemoteSession'
import type { RemoteMode, RemoteView } from '@/tarn/remote/session/remoteView'
import { TestPhone, untilChange } from '../../connection/testPhone'
import { newRemoteSession } from './newRemoteSession'

let desktop: DemoDesktop
let phone: TestPhone
let session: RemoteSession
let endings: Stop[]
let copied: string

beforeEach(async () => {
  desktop = await startDemoDesktop({ speed: 4 })
  phone = new TestPhone()
  endings = []
  copied = ''
  expect(await phone.now.pair(await desktop.newPairingLink())).toBe(true)
  await phone.until(now => now.connected)
})

afterEach(async () => {
  for (const end of endings) end()
  phone.close()
  await desktop.close()
})

function open(mode: RemoteMode, threadId?: string): RemoteSession {
  const opened = newRemoteSession(phone.connection, mode, threadId, {
    network: nodeNetwork(systemClock),
    app: phone.connection.phone.app,
    clipboard: {
      canRead: () => true,
      readText: async () => copied,
      writeText: async text => {
        copied = text
      },
    },
  })
  endings.push(opened.start())
  return opened
}

const until = (find: (view: RemoteView) => unknown, of = session) =>
  untilChange(of.subscribe, () => Boolean(find(of.snapshot())))

/** The next picture that isn't the one on the screen now. */
function newPicture(): Promise<unknown> {
  const before = session.frames.snapshot()
  return untilChange(session.frames.subscribe, () => session.frames.snapshot() !== before)
}

/** On a surface of this size. */
const at = (x: number, y: number) => {
  const { width, height } = session.snapshot().remoteSize
  return { x, y, normX: x / width, normY: y / height, inside: true }
}

const tap = (x: number, y: number) =>
  session.canvasHandlers.onClick({ point: at(x, y), button: 'left', sentAtMs: Date.now() })

describe('the computer’s own screen', () => {
  const LAMP = [478, 172] as const
  const LOG = [700, 240] as const

  beforeEach(async () => {
    session = open('desktop')
    await until(view => view.hasFrame)
  })

  test('is seen, taken over, clicked and typed into, and handed back', async () => {
    const { remoteSize, statusBadge, canInteract, pickerOptions } = session.snapshot()
    expect([remoteSize, statusBadge.tone, canInteract]).toEqual([
      { width: 1280, height: 800 },
      'success',
      false,
    ])
    expect(pickerOptions.map(({ title }) => title)).toContain('Harbour control')
    tap(...LAMP)
    session.takeOver()
    expect(session.snapshot().canInteract).toBe(true)
    const lit = newPicture()
    tap(...LAMP)
    await lit
    expect(await desktop.received('computer.input.click')).toMatchObject([
      { payload: { x: 478, y: 172, button: 'left', clickCount: 1 }, outcome: 'answered' },
    ])

    tap(...LOG)
    session.handleLiveTextChange('\u200bahoy')
    session.handleLiveTextChange('\u200bahoy 灯塔')
    session.pressKey('enter')
    await desktop.untilReceived('computer.input.key')
    const typed = await desktop.received('computer.typeText')
    expect(typed.map(({ payload }) => payload.text).join('')).toBe('ahoy 灯塔')

    session.handBack()
    tap(...LAMP)
    await newPicture().catch(() => {})
    expect(await desktop.received('computer.input.click')).toHaveLength(2)
  })
})
