// The files of the sample projects, and their initial git history.
import type { DemoDisk } from '../machine/demoDisk.ts'
import { DEMO_HOME_FOLDER } from '../machine/demoDisk.ts'
import { readSampleDocument } from './documents.ts'
import {
  createGitObjects,
  type FileContentsByPath,
  type SampleCommit,
  writeClone,
} from './gitRepositoryWriter.ts'
import { sampleWebsiteCss, sampleWebsiteHtml } from './sampleWebsite.ts'
import { createSunsetPng } from './sunsetPng.ts'

interface Repository {
  /**
   * The full path in the demo home folder. The git initializer finds a project by an exact match
   * with it.
   */
  folder: string
  /** Oldest commit first. */
  history: SampleCommit[]
  /** Uncommitted changes. */
  changes: FileContentsByPath
  branches: string[]
}

/**
 * The uncommitted version of this file is made by replacing the text `export const dusk = 40`. If
 * that line changes here, the replacement finds nothing and the file no longer differs from its
 * committed version.
 */
const lampTs = `import { lux } from './sensor.ts'

/** Below this the lamp comes on. */
export const dusk = 40

export function brightness(light: number): number {
  return light > dusk ? 0 : Math.min(1, (dusk - light) / 35)
}

export function tick(lamp: { set(level: number): void }): void {
  lamp.set(brightness(lux()))
}
`

/**
 * Both parameters are source code, pasted into the file as expressions. The committed and the
 * uncommitted version therefore differ in exactly two lines, which makes a small diff.
 */
const dimmerTs = (hour: string, dark: string) => `import { almanac } from './almanac.ts'

export const dawn = 6

/** Half light while ships are in the harbour at night. */
export function dimmed(now: Date): boolean {
  // After sunset, and before the first boat.
  const hour = ${hour}
  const dark = ${dark}
  return dark && hour >= dawn && !almanac.isFoggy(now)
}
`

/**
 * The uncommitted dimmer calls `localHour` and `sunset`, so both have to exist in this committed
 * file. Months count from 0, so sunset is at 21 from May to September and at 17 otherwise.
 */
const almanacTs = `export const almanac = {
  localHour: (now: Date): number => now.getHours(),
  sunset: (now: Date): number => (now.getMonth() > 3 && now.getMonth() < 9 ? 21 : 17),
  isFoggy: (now: Date): boolean => now.getHours() === 23,
}
`

/**
 * Each commit lists just the files that it adds, and the uncommitted changes then replace two of
 * them and add two new ones. The picture and the documents are loaded together with this module,
 * not when the files are written.
 */
const lighthouse: Repository = {
  folder: `${DEMO_HOME_FOLDER}/lighthouse`,
  history: [
    {
      subject: 'The lamp comes on at dusk',
      files: {
        'README.md':
          '# Lighthouse\n\nKeeps the lamp, the tide table and the fog horn of a small harbour in step.\n\n![The harbour at sunset](pictures/harbour.png)\n',
        'package.json': `${JSON.stringify({ name: 'lighthouse', version: '2.1.0', type: 'module', scripts: { test: 'node --test' } }, null, 2)}\n`,
        'src/lamp.ts': lampTs,
        'src/sensor.ts': 'export const lux = (): number => 12\n',
        'src/almanac.ts': almanacTs,
        'src/dimmer.ts': dimmerTs('now.getUTCHours()', 'hour > 18'),
        'docs/wiring.md':
          '# Wiring\n\nThe sensor faces north, away from its own lamp.\n\n![The harbour](../pictures/harbour.png)\n',
      },
    },
    {
      subject: 'A tide table that knows the day',
      files: {
        'src/tides.ts':
          'const HOUR = 3_600_000\n\nexport function tidesOf(day: string): Date[] {\n  const start = Date.parse(day)\n  const length = 24 * HOUR\n  return [start + length * 0.26, start + length * 0.78].map(time => new Date(time))\n}\n\nexport function nextTide(now: Date): Date {\n  return tidesOf(now.toISOString().slice(0, 10)).find(tide => tide > now) ?? now\n}\n',
        'test/tides.test.ts':
          "import assert from 'node:assert/strict'\nimport { test } from 'node:test'\nimport { tidesOf } from '../src/tides.ts'\n\ntest('every day has two tides', () => {\n  assert.equal(tidesOf('2026-01-05').length, 2)\n})\n",
        'data/tides.csv':
          'day,high,low\n2026-01-05,06:12,12:31\n2026-01-06,07:03,13:22\n2026-01-07,07:58,14:15\n2026-01-08,08:51,15:04\n',
      },
    },
    {
      subject: 'The fog horn sounds twice a minute',
      files: {
        'src/fog.ts':
          "import { nextTide } from './tides.ts'\n\nexport const sounds = (sight: number): boolean => sight < 800\n\nexport const until = (now: Date): Date => nextTide(now)\n",
        'pictures/harbour.png': createSunsetPng(),
      },
    },
    {
      subject: 'Papers for the next keeper',
      files: {
        'papers/handbook.docx': readSampleDocument('handbook.docx'),
        'papers/harbour-rules.pdf': readSampleDocument('harbour-rules.pdf'),
        'papers/lamp-hours.xlsx': readSampleDocument('lamp-hours.xlsx'),
        'papers/new-lens.pptx': readSampleDocument('new-lens.pptx'),
        'site/index.html': sampleWebsiteHtml,
        'site/style.css': sampleWebsiteCss,
      },
    },
  ],
  changes: {
    'src/dimmer.ts': dimmerTs('almanac.localHour(now)', 'hour > almanac.sunset(now)'),
    'src/lamp.ts': lampTs.replace('export const dusk = 40', 'export const dusk = 45'),
    'docs/灯塔.txt': '灯塔每晚日落时点亮。\n',
    'docs/night-log.md': '# Night log\n\n- 22:10 lamp steady\n- 23:40 fog, horn on\n',
  },
  branches: ['quiet-nights', 'new-dimmer'],
}

/**
 * The simple counterpart of the lighthouse: a single commit, no uncommitted changes and no further
 * branches.
 */
const logbook: Repository = {
  folder: `${DEMO_HOME_FOLDER}/logbook`,
  history: [
    {
      subject: 'Reads the keeper’s log',
      files: {
        'README.md': '# Logbook\n\nTurns a hundred years of handwritten logs into tables.\n',
        'logbook/read.py':
          'from pathlib import Path\n\n\ndef entries(folder: Path):\n    """Every line of every log, oldest first."""\n    for page in sorted(folder.glob("*.txt")):\n        yield from page.read_text().splitlines()\n',
        'index.html':
          '<!doctype html>\n<title>Logbook</title>\n<h1>Logbook</h1>\n<p>One hundred years of weather.</p>\n',
        'style.css': 'body {\n  font: 16px/1.5 serif;\n  max-width: 40em;\n}\n',
      },
    },
  ],
  changes: {},
  branches: [],
}

/**
 * Both functions below work from this list, so a new sample project needs an entry here to get its
 * files and its history.
 */
const repositories = [lighthouse, logbook]

/** Creates the files of the sample projects, including uncommitted changes. */
export function writeSampleProjectFiles(disk: DemoDisk): void {
  // The notes are a plain folder without git history. They are written only while the folder is
  // absent, so later edits survive another call.
  if (!disk.isFolder(`${DEMO_HOME_FOLDER}/notes`)) {
    disk.write(`${DEMO_HOME_FOLDER}/notes/shopping.md`, '- lamp oil\n- tea\n- a very long rope\n')
  }
  for (const { folder, history, changes } of repositories) {
    // An existing project is skipped as a whole. Nothing in it is overwritten or added, even if
    // some of its files are gone.
    if (disk.isFolder(folder)) continue
    // Goes through the commits from oldest to newest and then the uncommitted changes, so the last
    // content of a path wins. For example, `src/lamp.ts` is first written with a dusk of 40 and
    // then with 45.
    for (const files of [...history.map(commit => commit.files), changes]) {
      for (const [path, content] of Object.entries(files)) disk.write(`${folder}/${path}`, content)
    }
  }
}

/**
 * Returns a function that creates the git history of a sample project on first use, because most tests never need it.
 */
export function createLazyGitRepositoryInitializer(disk: DemoDisk, isProject: (folder: string) => boolean) {
  // Hands back the folder it was given in every case, so a caller can wrap a path in this call
  // wherever it needs one.
  return (folder: string): string => {
    const repository = repositories.find(each => each.folder === folder)
    // Leaves the folder alone if it isn't a sample project, if `isProject` rejects it, or if it
    // already has a git `HEAD`. The last check keeps an existing repository from being written
    // again.
    if (!repository || !isProject(folder) || disk.isFile(`${folder}/.git/HEAD`)) return folder
    // The remote is a folder on the same disk. The added 1 skips the slash after the home folder,
    // so `lighthouse` gets `.remotes/lighthouse.git`.
    const origin = `${DEMO_HOME_FOLDER}/.remotes/${folder.slice(DEMO_HOME_FOLDER.length + 1)}.git`
    // Only the history goes into the git objects. The changed files written earlier are not part
    // of it, which is what makes them uncommitted. The paths are converted first because
    // `writeClone` isn't given the demo disk.
    writeClone(
      disk.toRealPath(folder),
      disk.toRealPath(origin),
      createGitObjects(repository.history),
      repository.branches,
    )
    return folder
  }
}
