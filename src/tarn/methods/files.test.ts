/*
 * Checks on a scripted computer that git methods list a project's worktrees and count the changed
 * files of the folder asked about.
 */
import { expect, test } from 'vitest'
import { ScriptedComputer } from '../adapter/scriptedComputer'
import { sampleProject } from '../live/sampleThreads'

test('git tells of the other working copies of a project, and of what changed in one', async () => {
  const computer = new ScriptedComputer()
  const root = '/home/me/shop'
  computer.shows([sampleProject({ id: 'p', workspaceRoot: root })])
  // Only `sale` may be listed as a worktree: `main` lies in the root, `origin/sale` is remote and
  // null is skipped.
  computer.link.answer('git.listBranches', () => ({
    branches: [
      { name: 'main', isRemote: false, worktreePath: root },
      { name: 'sale', isRemote: false, worktreePath: '/copies/sale' },
      { name: 'origin/sale', isRemote: true },
      null,
    ],
  }))
  // The folder in the payload decides the count: two files in the copy, none elsewhere.
  computer.link.answer('git.status', payload => ({
    workingTree: { files: JSON.stringify(payload).includes('/copies/sale') ? [{}, {}] : [] },
  }))
  const ask = (name: string, params: object) => computer.adapter.request(name, { projectId: 'p', ...params })
  expect(await ask('project.worktrees', {})).toEqual({ worktrees: [{ name: 'sale', path: '/copies/sale' }] })
  expect(await ask('project.git', {})).toEqual({ files: 0 })
  expect(await ask('project.git', { worktreePath: '/copies/sale' })).toEqual({ files: 2 })
})
