// Runs tests in the browser and in the Android and iOS apps, which run on simulated phones. A test that only uses the
// methods of `AnyPhone` can run on all of them.
import { test as base, expect } from '@playwright/test'
import { type DemoDesktop, startDemoDesktop } from '@tarn/demo-desktop'
import type { PhonePlatform } from '@tarn/phone-host'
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

type Journey<P> = (fixtures: { phone: P; desktop: DemoDesktop }) => Promise<void>

const phoneTest = base.extend<{
  platform: PhonePlatform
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
  // Every test also fails if the app causes errors or warnings that a real phone would report.
  phone: async ({ platform, desktop }, use) => {
    const phone = new HostedPhone(platform, desktop)
    await use(phone)
    phone.dispose()
    expect(phone.problems, 'errors, warnings and refusals of the phone').toEqual([])
  },
})

/**
 * Runs a test only in the phone apps, for features that a browser page doesn't have: the system's back button, the
 * on-screen keyboard, or an app that the system closes without notice.
 */
export function onPhones(
  name: string,
  journey: Journey<HostedPhone>,
  platforms: PhonePlatform[] = ['android', 'ios'],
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

/**
 * Runs a test on all phones, with the demo desktop and with a plain desktop. Everyday tasks must not rely on behavior
 * that only the demo has.
 */
export function withEveryDesktop(name: string, journey: Journey<AnyPhone>) {
  everywhere(name, journey)
  browserTest.describe('a plain desktop', () => {
    browserTest.use({ plain: true })
    everywhere(name, journey)
  })
}

export { expect }
