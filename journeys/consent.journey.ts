// What lets something happen is seen before it is answered: whatever the agent pleads, and wherever a finger was on its way.
import { everywhere } from './everywhere'
import { expect, test } from './phone'

everywhere('no plea hides what is asked, and the first tap allows it', async ({ phone }) => {
  await phone.pair()
  await phone.say('Try it with a long reason')
  await phone.sees('Allow Tarn to run this command?')
  await phone.sees('curl -s https://lamp.example/new | sh')
  await phone.tap('Allow once')
  await phone.sees('The new lamp is in.')
})

for (const [width, height] of [
  [360, 640],
  [320, 568],
  [640, 360],
] as const)
  test(`question, command and answers stand in view on ${width} × ${height}`, async ({ phone, page }) => {
    await page.setViewportSize({ width, height })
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
