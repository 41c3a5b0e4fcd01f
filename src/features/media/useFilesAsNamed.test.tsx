// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import { connection, leave, press, read } from '@/features/transcript/testing/reader'
import { referencedFiles } from '@/tarn/files/mentions'
import { FileCards } from './FileCards'

const push = vi.hoisted(() => vi.fn())
vi.mock('expo-router', () => ({ router: { push }, usePathname: () => '/' }))
afterEach(leave)

test('a file card opens what lies where the agent works, though the agent has only searched another folder', async () => {
  const answer = async (method: string, { paths }: { paths: string[] }) =>
    method === 'project.resolveFiles' && { paths: paths.map(path => (path === 'rota.csv' ? path : null)) }
  vi.spyOn(connection, 'command').mockImplementation(answer as never)
  const knownAbsolutePaths = ['/shop/src', '/shop/src/a.ts']
  const files = referencedFiles('See rota.csv, b.ts and a.ts', { projectId: 'shop', knownAbsolutePaths })
  await read(<FileCards files={files} />)
  for (const name of ['rota.csv', 'b.ts', 'a.ts']) await press(name)
  const opened = push.mock.calls.map(([{ params }]) => JSON.parse(params.media).ref.path)
  expect(opened).toEqual(['rota.csv', '/shop/src/b.ts', '/shop/src/a.ts'])
})
