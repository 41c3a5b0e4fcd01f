// What lets something happen is answered by nobody who has not seen it: not by a finger on its way to something else, not
// by one that goes on tapping, and not under a long plea.
import { startDemoDesktop } from '@tarn/demo-desktop'
import { everywhere } from './everywhere'
import { expect, type Phone, test, web } from './phone'

everywhere('no plea pushes the question and its command out of sight', async ({ phone }) => {
  await phone.pair()
  await phone.say('Try it with a long reason')
  await phone.sees('Allow Tarn to run this command?')
  await phone.sees('curl -s https://lamp.example/new | sh')
  await phone.tap('Allow once')
  await phone.sees('The new lamp is in.')
})

async function placeOf({ page }: Phone, name: string) {
  const button = page.getByRole('button', { name, exact: true }).last()
  await expect(button).toBeVisible()
  const { x, y, width, height } = (await button.boundingBox())!
  return [x + width / 2, y + height / 2] as const
}

for (const viewport of [
  { width: 360, height: 640 },
  { width: 640, height: 360 },
])
  test(`question, command and answers stand in view on ${viewport.width} × ${viewport.height}`, async ({
    phone,
  }) => {
    const { page } = phone
    await page.setViewportSize(viewport)
    await phone.pair()
    for (const wish of ['Try it with a long reason', 'deploy']) {
      await phone.open('/')
      await phone.say(wish)
      for (const words of ['Allow Tarn to run this command?', /^(curl|set -e)/, 'Deny', 'Allow once'])
        await expect(page.getByText(words).last()).toBeInViewport({ ratio: 1 })
      const header = (await page.getByRole('button', { name: 'Back' }).last().boundingBox())!
      const question = (await page.getByText('Allow Tarn to run this command?').last().boundingBox())!
      expect(question.y).toBeGreaterThan(header.y + header.height)
      await page.getByRole('button', { name: 'Deny' }).click()
    }
  })

test('a second tap beside a menu approves nothing', async ({ phone, desktop }) => {
  const { page } = phone
  await phone.pair()
  await phone.say('deploy')
  await page.getByRole('button', { name: 'Allow once' }).click({ trial: true })
  await page.getByRole('button', { name: 'Chat options' }).click()
  await expect(page.getByRole('menuitem').first()).toBeVisible()
  const place = await placeOf(phone, 'Allow once')
  await page.waitForTimeout(1000)
  for (const pause of [160, 220, 300, 400]) {
    await page.mouse.click(...place)
    await page.waitForTimeout(pause)
  }
  expect(await desktop.received('thread.approval.respond')).toHaveLength(0)
  await page.getByRole('button', { name: 'Allow once' }).click()
  await phone.sees('Deployed. The lamp restarted and answers.')
})

test('whoever goes on tapping does not move the phone to a stranger', async ({ phone }) => {
  const { page } = phone
  const stranger = await startDemoDesktop({ web })
  await phone.pair()
  const token = new URL(await stranger.newPairingLink()).hash.slice('#token='.length)
  await phone.open(`/pair?origin=${encodeURIComponent(stranger.origin)}&token=${token}`)
  const place = await placeOf(phone, 'Move phone')
  for (let tap = 0; tap < 8; tap++) {
    await page.mouse.click(...place)
    await page.waitForTimeout(tap % 2 ? 250 : 900)
  }
  await expect(page.getByRole('button', { name: 'Move phone' })).toBeVisible()
  await page.getByRole('button', { name: 'Cancel' }).click()
  await stranger.close()
})

test('a double tap sends once and presses nothing that lies under the sheet', async ({ phone, desktop }) => {
  const { page } = phone
  await phone.pair()
  await phone.say('Thank you')
  await phone.sees(/^(You’re|You're) welcome|Thank you/)
  await page.getByText('Thank you', { exact: true }).first().click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Edit and resend' }).click()
  await page.getByLabel('Edit and resend').last().fill('Thank you all')
  const address = page.url()
  const place = await placeOf(phone, 'Send')
  await page.getByRole('button', { name: 'Send', exact: true }).last().click({ trial: true })
  await page.mouse.click(...place)
  await page.waitForTimeout(180)
  await page.mouse.click(...place)
  await phone.sees('Thank you all')
  expect(page.url()).toBe(address)
  const sent = JSON.stringify(await desktop.received('thread.turn.start'))
  expect(sent.split('Thank you all')).toHaveLength(2)
})
