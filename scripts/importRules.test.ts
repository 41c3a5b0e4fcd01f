// The folders of the app stay independent only if the linter really reports forbidden imports.
import { spawnSync } from 'node:child_process'
import { copyFileSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { expect, test } from 'vitest'

/**
 * Each entry is a file and the import that is written into it. The file names must be unique
 * across both lists, because diagnostics are matched to entries by path.
 */
const forbidden = [
  ['src/ui/sheets/a.ts', '@/features/chat/x'],
  ['src/ui/sheets/b.ts', '../../tarn/link'],
  ['src/tarn/link/a.ts', 'react-native'],
  ['src/tarn/link/b.ts', '@/platform/store'],
  ['src/i18n/a.ts', '@/ui/theme/x'],
  ['src/platform/a.ts', '@/i18n'],
  ['src/features/chat/a.ts', '@/routes/index'],
  ['src/routes/a.tsx', '@/ui/theme/x'],
  ['packages/shared/src/a.ts', '@/tarn/link'],
] as const

const allowed = [
  ['src/features/chat/b.ts', '@/tarn/link/x'],
  ['src/ui/sheets/c.ts', '@/platform/store'],
  ['src/tarn/link/c.ts', '@tarn/shared/models'],
  ['src/routes/b.tsx', '@/features/chat/x'],
] as const

test('the linter reports forbidden imports between folders', () => {
  const project = mkdtempSync(path.join(tmpdir(), 'rooms-'))
  copyFileSync('biome.json', path.join(project, 'biome.json'))
  for (const [file, target] of [...forbidden, ...allowed]) {
    mkdirSync(path.dirname(path.join(project, file)), { recursive: true })
    // The targets don't exist in the temporary project. The rule judges only the text of the
    // import.
    writeFileSync(path.join(project, file), `import '${target}'\n`)
  }
  // The temporary folder is no Git repository, so version control is turned off. The `github`
  // reporter prints each diagnostic on one line with its file and rule, which the filters below
  // rely on.
  const args = ['lint', '--vcs-enabled=false', '--reporter=github', '--max-diagnostics=100']
  const done = spawnSync('biome', args, { cwd: project, encoding: 'utf8' })
  rmSync(project, { recursive: true })

  const diagnostics = (done.stdout + done.stderr)
    .split('\n')
    .filter(line => line.includes('noRestrictedImports'))
  const reportedFiles = [...forbidden, ...allowed]
    .map(([file]) => file)
    .filter(file => diagnostics.some(c => c.includes(file)))
  // Fails in both directions: if a forbidden import is missed, and if an allowed one is reported.
  expect(reportedFiles).toEqual(forbidden.map(([file]) => file))
  // Mere warnings would leave the status at 0.
  expect(done.status).not.toBe(0)
})
