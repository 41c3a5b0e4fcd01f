// Journeys for every phone there is: the browser's page, and the Android and iOS apps on a host that plays their
// phone. A journey that only speaks the words of `AnyPhone` runs on all of them.
import { test as base, expect } from '@playwright/test'
import { type DemoDesktop, startDemoDesktop } from '@tarn/demo-desktop'
import type { Platform } from '@tarn/phone-host'
import { HostedPhone } from './hostedPhone'
import { test as browserTest, type Phone } from './phone'

export type AnyPhone = Pick<
  Phone,
  | 'start'
  | 'pair'
  | 'wasPaired'
  | 'pasteLink'
  | 'open'
  | 'openChat'
  | 'openDrawer'
  | 'write'
  | 'fill'
  | 'send'
  | 'say'
  | 'tap'
  | 'tapTwice'
  | 'swipe'
  | 'touch'
  | 'glideTo'
  | 'lift'
  | 'pull'
  | 'sees'
  | 'seesNoMore'
  | 'readsAloud'
  | 'seesWorkspace'
  | 'startAgain'
>

type Journey<P> = (given: { phone: P; desktop: DemoDesktop }) => Promise<void>

const phoneTest = base.extend<{
  platform: Platform
  plain: boolean
  desktop: DemoDesktop
  phone: HostedPhone
}>({
  platform: ['android', { option: true }],
  plain: [false, { option: true }],
  desktop: async ({ plain }, use) => {
    const desktop = await startDemoDesktop({ speed: 5, ownProcess: true, ...(plain && { plain }) })
    await use(desktop)
    await desktop.close()
  },
  // Whatever a journey is about, an app that a phone would complain about has failed it.
  phone: async ({ platform, desktop }, use) => {
    const phone = new HostedPhone(platform, desktop)
    await use(phone)
    phone.dispose()
    expect(phone.problems, 'errors, warnings and refusals of the phone').toEqual([])
  },
})

/** For what a browser's page doesn't have: the system's back button, a keyboard, an end without a word. */
export function onPhones(
  name: string,
  journey: Journey<HostedPhone>,
  platforms: Platform[] = ['android', 'ios'],
) {
  for (const platform of platforms)
    phoneTest.describe(platform, () => {
      phoneTest.use({ platform })
      phoneTest(name, journey)
    })
}

export function everywhere(name: string, journey: Journey<AnyPhone>) {
  browserTest(name, ({ phone, desktop }) => journey({ phone, desktop }))
  onPhones(name, journey)
}

/** For what people do every day: the demo has habits that no other desktop needs to have. */
export function withEveryDesktop(name: string, journey: Journey<AnyPhone>) {
  everywhere(name, journey)
  browserTest.describe('a plain desktop', () => {
    browserTest.use({ plain: true })
    everywhere(name, journey)
  })
}

export { expect }
