/*
 * Checks how connectors, apps, service plugins and plugin marketplaces get connected or installed,
 * as a paired phone sees it. Requests go through the phone, while plain fetch calls play the
 * browser that opens a sign-in page or a scanned code. The tests share one desktop and one phone,
 * so connections and installed plugins carry over from test to test. The test that restarts the
 * desktop has to stay last, because the phone can't be used after it.
 */
import { TARN_PLUGIN_CATALOG } from '@tarn/shared/pluginCatalog'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { DemoDesktop } from '../demoDesktop.ts'
import { startDemoDesktop } from '../startDemoDesktop.ts'
import { TestPhone } from '../testing/testPhone.ts'

let desktop: DemoDesktop
let phone: TestPhone
beforeAll(async () => {
  // Time moves on when a test calls advance, so that the expiry of a code can be tested without
  // waiting for it.
  desktop = await startDemoDesktop({ time: 'by hand' })
  phone = await TestPhone.pair(desktop)
})
afterAll(() => desktop.close())

/**
 * Opens the page as a browser would, then sends the POST request that stands for pressing the
 * button. Callers check the effect through the phone.
 */
const confirmSignIn = async (page: string) => {
  expect(await (await fetch(page)).text()).toContain('Allow')
  return (await fetch(page, { method: 'POST' })).text()
}
/**
 * Reduces connectors to pairs of name and status, so that the expectations don't depend on their
 * other fields.
 */
const listConnectors = async () =>
  (await phone.request('server.listMcpConnectors')).map((each: { name: string; status: string }) => [
    each.name,
    each.status,
  ])

test('a connector is connected once its sign-in page was confirmed, and the page works only once', async () => {
  const { authorizationUrl } = await phone.request('server.connectMcpConnector', { presetId: 'notion' })
  // Starting the sign-in must not count as being connected yet.
  expect(await listConnectors()).not.toContainEqual(['Notion', 'connected'])
  await confirmSignIn(authorizationUrl)
  expect(await listConnectors()).toContainEqual(['Notion', 'connected'])
  expect((await fetch(authorizationUrl)).status).toBe(404)
})

test("a sign-in can't be completed after its phone was removed", async () => {
  const other = await TestPhone.pair(desktop)
  const { signInUrl } = await other.request('tarnApps.connect', { toolkitSlug: 'gmail' })
  // The first phone sends this, so it stays paired and the other one is removed. The sign-in that
  // the other one started has to end with it, although its address was already handed out.
  await phone.request('server.revokeOtherAuthClients')
  expect((await fetch(signInUrl, { method: 'POST' })).status).toBe(404)
})

test("the error says why a server can't be connected, and API keys are never stored or returned", async () => {
  // Unlike request, requestResult gives a refusal back as a value, so that the tests can read its
  // code and message. For a success, refusal returns undefined, which matches none of the expected
  // objects.
  const connect = (fields: object) => phone.requestResult('server.connectMcpConnector', fields)
  const refusal = async (fields: object) => (await connect(fields)).cause?.error
  const url = 'https://key.example.com/mcp'
  // The same address is tried without a key, with a key that is refused, and at the end with one
  // that is accepted.
  expect(await refusal({ url })).toMatchObject({ code: 'mcp-connector-api-key-required' })
  expect(await refusal({ url, name: 'Tides', apiKey: 'short' })).toMatchObject({
    message: expect.stringContaining('Tides did not accept this key.'),
  })
  expect(await refusal({ url: 'https://elsewhere.example.org/mcp' })).toMatchObject({
    message: 'Tarn could not reach elsewhere.example.org.',
  })
  expect(await refusal({ url: 'https://own-app.example.com/mcp' })).toMatchObject({
    code: 'mcp-connector-client-required',
  })
  // Here the key is a part of the address. The connector that comes back has to show the address
  // without its query, and the list must not contain the key in any field.
  const { value } = await connect({ url: `${url}?token=secret-key-1`, name: 'Tides' })
  expect(value.connector).toMatchObject({ url, authKind: 'api-key', serverName: 'tides_connector' })
  expect(JSON.stringify(await phone.request('server.listMcpConnectors'))).not.toContain('secret')
})

test('scanning the latest QR code signs in and installs the service; replaced and expired codes do nothing', async () => {
  const service = { pluginId: 'douyin' }
  const poll = async () => (await phone.request('server.pollServicePluginQrAuth', service)).status
  const first = await phone.request('server.beginServicePluginQrAuth', service)
  // Asks for a new code while the first is still waiting. From then on only the second one counts.
  const second = await phone.request('server.beginServicePluginQrAuth', { ...service, force: true })
  expect(second.qrImageDataUrl).toMatch(/^data:image\/png;base64,/)
  // Opening the address of a code stands for scanning it. The replaced code has to leave the
  // sign-in pending.
  await fetch(first.verificationUrl)
  expect(await poll()).toBe('pending')
  await fetch(second.verificationUrl)
  expect(await poll()).toBe('connected')
  const { installed, skills } = await phone.request('server.listTarnServicePlugins')
  expect(installed).toEqual(['douyin'])
  const catalog = await phone.request('provider.listSkillsCatalog', {})
  // Installing the plugin also has to make its skill show up in the general catalog of the
  // provider.
  expect(catalog.skills.map((each: { path: string }) => each.path)).toContain(skills[0].path)

  // The service is still connected from the scan above, so it is logged out before the next code
  // is requested.
  await phone.request('server.logoutServicePluginAuth', service)
  await phone.request('server.beginServicePluginQrAuth', service)
  // Moves the clock by 121 seconds without scanning the code, which must have expired by then.
  await desktop.advance(121_000)
  expect(await poll()).toBe('expired')
})

test('messages can mention an app only while it is connected, and keep the mention when they are edited', async () => {
  const [thread] = await desktop.threads()
  // The message ID is built from the name and path. Both attempts for the calendar therefore use
  // the same ID, and the rejected one must not get in the way of the accepted one.
  const say = (name: string, path: string) =>
    phone.command('thread.turn.start', {
      threadId: thread!.id,
      message: {
        messageId: `m-${name}-${path}`,
        role: 'user',
        text: 'Hi',
        attachments: [],
        mentions: [{ name, path }],
      },
    })
  await expect(say('calendar', 'connector://tarn_apps')).rejects.toThrow('not connected')
  const { signInUrl } = await phone.request('tarnApps.connect', { toolkitSlug: 'calendar' })
  await confirmSignIn(signInUrl)
  await say('calendar', 'connector://tarn_apps')
  const messageId = 'm-calendar-connector://tarn_apps'
  // The edit sends no mentions, so the ones expected below can only come from the original
  // message.
  await phone.command('thread.message.edit-and-resend', { threadId: thread!.id, messageId, text: 'Hi' })
  const { messages } = (await desktop.threads()).find(({ id }) => id === thread!.id)!
  // Looks for the last message of the user, because a reply may follow it.
  expect(messages.findLast(({ role }) => role === 'user')?.mentions).toEqual([
    { name: 'calendar', path: 'connector://tarn_apps' },
  ])
  await expect(say('Sentry', 'connector://sentry_connector')).rejects.toThrow('not connected')
})

test('an app is not connected if a required field is empty', async () => {
  // Only the shop is empty, so the error has to name that field and not the token.
  const credentials = { shop: '', token: 'abcd1234' }
  await expect(phone.request('tarnApps.connect', { toolkitSlug: 'shopify', credentials })).rejects.toThrow(
    'Shop address is missing',
  )
})

test("every plugin in the app's catalog can be installed", async () => {
  const provider = 'codex'
  const catalog = async () => {
    const { marketplaces } = await phone.request('provider.listPlugins', { provider })
    return marketplaces.find(({ name }: { name: string }) => name === 'tarn-catalog')
  }
  // Installing needs the path of the marketplace, which is read from the list first.
  const { path: marketplacePath } = await catalog()
  for (const { name: pluginName } of TARN_PLUGIN_CATALOG)
    await phone.request('provider.installPlugin', { provider, pluginName, marketplacePath })
  const { plugins } = await catalog()
  // Comparing with an empty list makes a failure show which plugins are left. It also fails if the
  // marketplace offers a plugin that the shared catalog doesn't contain.
  expect(plugins.filter(({ installed }: { installed: boolean }) => !installed)).toEqual([])
})

test('known marketplaces can be added, upgraded and removed, and installed plugins survive a restart', async () => {
  const provider = 'codex'
  const named = { provider, marketplaceName: 'harbour-plugins' }
  // Sent from the computer itself, because the test phone doesn't reconnect after the restart.
  // biome-ignore lint/suspicious/noExplicitAny: the expectations below check everything that is read from the response
  const list = async () => ((await desktop.request('provider.listPlugins', { provider })) as any).marketplaces
  // Returns undefined once the marketplace is gone, which the check after its removal relies on.
  // Enabled plugins get the ending " on", so one comparison covers names, order and state.
  const plugins = async () =>
    (await list())
      .find((each: { name: string }) => each.name === 'harbour-plugins')
      ?.plugins.map((each: { name: string; enabled: boolean }) => `${each.name}${each.enabled ? ' on' : ''}`)
  const add = (source: string) =>
    phone.request('provider.addMarketplace', { provider, source, refName: null, sparsePaths: null })
  await expect(add('someone/else')).rejects.toThrow('works offline')
  await add('https://code.example.com/harbour/plugins.git')
  // Takes the last marketplace, which relies on new ones being added at the end of the list.
  const [{ path }] = (await list()).slice(-1)
  await phone.request('provider.installPlugin', { provider, pluginName: 'fog-horn', marketplacePath: path })
  await phone.request('provider.upgradeMarketplace', named)
  await desktop.restart()
  // Only the plugin installed above is on, so this shows that both the marketplace and the
  // installation outlived the upgrade and the restart.
  expect(await plugins()).toEqual(['ship-spotter', 'fog-horn on', 'buoy-keeper'])
  await desktop.request('provider.removeMarketplace', named)
  expect(await plugins()).toBeUndefined()
  await expect(
    desktop.request('provider.removeMarketplace', { provider, marketplaceName: 'tarn-bundled' }),
  ).rejects.toThrow('can’t be changed')
})
