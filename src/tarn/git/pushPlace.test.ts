import { expect, test } from 'vitest'
import { remotesIn } from './pushPlace'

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
])('%j pushes to %j', (config, remotes) => expect(remotesIn(config, 'main')).toEqual(remotes))
