import { expect, test } from 'vitest'
import { ScriptedComputer } from '../adapter/scriptedComputer'
import { pluginsModule } from './plugins'

test('a dismissed plugin comes first in the list, once, until that is undone', async () => {
  const { adapter, link } = new ScriptedComputer([pluginsModule])
  let dismissedSuggestions: unknown[] = [{ pluginId: 'a' }, { pluginId: 'b', dismissedAt: 'then' }]
  link.answer('server.getSettings', () => ({ officialPlugins: { uninstalled: [], dismissedSuggestions } }))
  link.answer('server.updateSettings', change => {
    ;({ dismissedSuggestions } = (
      change as { officialPlugins: { dismissedSuggestions: unknown[] } }
    ).officialPlugins)
  })
  const dismiss = (pluginId: string, dismissed: boolean) =>
    adapter.request('apps.dismissSuggestion', { pluginId, dismissed })
  await dismiss(' b ', true)
  expect(dismissedSuggestions).toEqual([
    { pluginId: 'b', dismissedAt: '2023-11-14T22:13:20.000Z' },
    { pluginId: 'a' },
  ])
  await dismiss('b', false)
  expect(dismissedSuggestions).toEqual([{ pluginId: 'a' }])

  link.answer('server.getSettings', () => Promise.reject(new Error('lost')))
  await expect(dismiss('b', true)).rejects.toThrow('lost')
  expect(dismissedSuggestions).toEqual([{ pluginId: 'a' }])
})
