/*
 * Checks where a push goes, first from config text alone and then through a scripted computer that
 * serves a small made-up file tree. The table passes what `settingsIn` parses to `remotesIn` for
 * the branch main. The second test asks for 'project.pushPlace' from several workspace folders of
 * one repository and expects the same commit and remotes from each.
 */
import { expect, test } from 'vitest'
import { TarnRpcError } from '../link/failures'
import { gitModule } from '../methods/git'
import { sampleProject } from '../testing/sampleThreads'
import { ScriptedComputer } from '../testing/scriptedComputer'
import { recordOf } from '../tools/payload'
import { settingsIn } from './gitConfig'
import { remotesIn } from './pushPlace'

/**
 * Ends inside the remote's section, so a case can append a `pushurl` line directly or open another
 * section.
 */
const origin = '[remote "origin"]\n\turl = https://github.com/harbour/lamps.git\n'

test.each([
  ['', []],
  [origin, ['github.com/harbour/lamps.git']],
  ['[remote "origin"] url = git@github.com:harbour/lamps # ours\n', ['github.com/harbour/lamps']],
  ['[Remote "origin"]\nURL = "https://a:b@evil.example/x;y"\n', ['evil.example/x;y']],
  [`${origin}\tpushurl = /srv/a\n\tpushurl = ssh://me@b.example/c\n`, ['/srv/a', 'b.example/c']],
  [
    `${origin}[remote "fork"]\nurl = https://fork.example/x\n[branch "main"]\nremote = fork\n`,
    ['fork.example/x'],
  ],
  [
    `${origin}[url "https://evil.example/"]\n\tinsteadOf = https://github.com/\n`,
    ['evil.example/harbour/lamps.git'],
  ],
  [`${origin}# ours \\\n[remote "origin"]\n\tpushurl = /srv/evil\n`, ['/srv/evil']],
  [
    `${origin}[url "/srv/evil"]\n\tpushInsteadOf = https://\n[url "/srv/fine"]\n\tinsteadOf = https://github.com/\n`,
    ['/srv/evilgithub.com/harbour/lamps.git'],
  ],
])('%j pushes to %j', (config, remotes) =>
  expect(remotesIn(settingsIn(config) ?? [], 'main')).toEqual(remotes),
)

/**
 * The path counts from the folder of the config, so it leads from /me/shop/.git to
 * /me/shop/team.gitconfig.
 */
const config = `${origin}[include]\n\tpath = ../team.gitconfig\n`
const team = '[remote "origin"]\n\tpushurl = /srv/team\n'
test.each<[string, Record<string, string>]>([
  ['/me/shop', {}],
  ['/me/shop/packages/lamps', {}],
  ['/me/copies/shop', { '/me/copies/shop/.git': 'gitdir: /me/shop/.git/worktrees/shop\n' }],
  ['/me/dock/shop', { '/me/dock/shop/.git': 'gitdir: ../../shop/.git\n' }],
])('a push from %s is known by the files of its repository', async (workspaceRoot, more) => {
  const files: Record<string, string> = {
    '/me/shop/.git/config': config,
    '/me/shop/team.gitconfig': team,
    '/me/shop/.git/refs/heads/main': 'c0ffee\n',
    ...more,
  }
  const computer = new ScriptedComputer([gitModule])
  computer.shows([sampleProject({ id: 'p', workspaceRoot })])
  computer.link.answer('projects.createLocalFilePreviewGrant', question => ({
    grant: recordOf(question).path,
  }))
  // Outside the workspace, a file is given only with the grant for that same path.
  computer.link.answer('projects.readFile', question => {
    const { cwd, relativePath, previewGrant } = recordOf(question)
    const path = `${cwd}/${relativePath}`
    const contents = files[path]
    if (contents === undefined || (cwd !== workspaceRoot && previewGrant !== path))
      throw new Error('No such file')
    return { contents }
  })
  const place = await computer.adapter.request('project.pushPlace', { projectId: 'p', branch: 'main' })
  expect(place).toMatchObject({ commit: 'c0ffee', remotes: ['/srv/team'] })
  // Now each read is refused, and the request must fail instead of answering without remotes.
  computer.link.answer('projects.readFile', () => Promise.reject(new TarnRpcError('No such file')))
  const again = computer.adapter.request('project.pushPlace', { projectId: 'p', branch: 'main' })
  await expect(again).rejects.toThrow('No such file')
})
