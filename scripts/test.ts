// npm test: everything that must hold, from the format of a line to a tap in the browser.
// npm test -- tasks drawer: only the unit tests and journeys whose file or folder has one of these words.
// npm run check (--quick): format, types and the unit tests that the current change touches.
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import path from 'node:path'
import { stripVTControlCharacters } from 'node:util'
import { findBrowser } from './browser.ts'
import { lookAtMachine } from './machine.ts'
import { buildPhones, compileForPhones } from './phoneBuild.ts'
import { type Outcome, root, run } from './run.ts'
import { buildWeb } from './webBuild.ts'

interface Counts {
  passed: number
  failed: number
  /** How many of those that passed did so only at their second try. */
  unsteady?: number
}

interface Step {
  name: string
  /** The sentence that a failure is reported with. */
  blame: string
  work: () => Promise<Outcome & { counts?: Counts; failed?: string; missed?: string }>
}

const reports = path.join(root, '.cache/reports')
mkdirSync(reports, { recursive: true })

function readReport(name: string): Record<string, unknown> | null {
  const file = path.join(reports, name)
  return existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : null
}

const wanted = process.argv.slice(2).filter(word => !word.startsWith('-'))

function journeyFiles(): string[] {
  return readdirSync(path.join(root, 'journeys')).filter(
    file =>
      file.endsWith('.journey.ts') && wanted.some(word => file.toLowerCase().includes(word.toLowerCase())),
  )
}

/** What went wrong, by name: the report of a long run is cut, and its first lines are the ones that matter. */
function failedUnitTests(report: Record<string, unknown> | null): string {
  const files = (report?.testResults ?? []) as {
    name: string
    message: string
    status: string
    assertionResults: { fullName: string; status: string }[]
  }[]
  return files
    .filter(file => file.status === 'failed')
    .flatMap(file => {
      const name = path.relative(root, file.name)
      const failed = file.assertionResults.filter(test => test.status === 'failed')
      return failed.length > 0
        ? failed.map(test => `✗ ${name}: ${test.fullName}`)
        : [`✗ ${name} failed to run`]
    })
    .join('\n')
}

async function unitTests(...which: string[]) {
  rmSync(path.join(reports, 'unit.json'), { force: true })
  const outcome = await run('vitest', [
    ...which,
    '--run',
    '--reporter=default',
    '--reporter=json',
    `--outputFile.json=${path.join(reports, 'unit.json')}`,
  ])
  const report = readReport('unit.json')
  const counts = { passed: Number(report?.numPassedTests ?? 0), failed: Number(report?.numFailedTests ?? 0) }
  return { ...outcome, counts, failed: failedUnitTests(report) }
}

interface Suite {
  title: string
  suites?: Suite[]
  specs: {
    title: string
    id: string
    ok: boolean
    tests: { results: { error?: { message?: string } }[] }[]
  }[]
}

interface Missed {
  id: string
  /** File, phone and journey. */
  name: string
  /** What was wrong. */
  said: string
}

function missedIn(suites: readonly Suite[], above: readonly string[] = []): Missed[] {
  return suites.flatMap(({ title, specs, suites = [] }) => {
    const place = [...above, title]
    const missed = specs.filter(({ ok }) => !ok)
    return [
      ...missed.map(({ title, id, tests }) => {
        const errors = tests.flatMap(({ results }) => results.flatMap(({ error }) => error?.message ?? []))
        const said = errors.map(message => stripVTControlCharacters(message).trim().slice(0, 1500))
        return { id, name: [...place, title].join(' › '), said: said.join('\n') }
      }),
      ...missedIn(suites, place),
    ]
  })
}

const listed = (mark: string, missed: readonly Missed[]) =>
  missed.map(({ name, said }) => `${mark} ${name}\n${said}`).join('\n\n')

/** Names hold seeds: both runs must find the same ones. */
const seed = process.env.SEED ?? String(Math.floor(Math.random() * 1e9))

async function play(report: string, browser: string | null, patience: number, ...how: string[]) {
  const file = path.join(reports, report)
  rmSync(file, { force: true })
  const outcome = await run(
    'playwright',
    ['test', '--config', 'journeys/playwright.config.ts', '--reporter=line,json', ...how],
    {
      SEED: seed,
      PATIENCE: String(patience),
      PLAYWRIGHT_JSON_OUTPUT_FILE: file,
      ...(browser && { TARN_BROWSER: browser }),
    },
  )
  const { stats, suites, errors } = (readReport(report) ?? {}) as {
    stats?: { expected: number }
    suites?: Suite[]
    errors?: unknown[]
  }
  return {
    ...outcome,
    passed: stats?.expected ?? 0,
    missed: missedIn(suites ?? []),
    /** Something outside of the journeys went wrong, and no second try would tell more. */
    broke: !stats || (errors ?? []).length > 0,
  }
}

/** Side by side; what failed among others is played once more alone, and only what fails there, too, has failed. */
async function journeys(...which: string[]) {
  const browser = await findBrowser()
  // One that can't start is named here once, and not by each journey.
  const { chromium } = await import('@playwright/test')
  await (await chromium.launch(browser ? { executablePath: browser } : {})).close()
  const { processors, share } = await lookAtMachine()
  // A journey waits for more than half of its time, and has as much more of it as the processors are slower than ordinary
  // ones. Where others leave very little, half as many as there are processors still share it.
  const workers = Math.max(Math.ceil(processors / 2), Math.round(1.25 * processors * share))
  // Traces cost a tenth of the time, and those of the first run would make way for the second's.
  const many = [`--workers=${workers}`, '--trace=off']
  const first = await play('journeys.json', browser, 1 / share, ...many, ...which)
  if (first.missed.length === 0 || first.broke) {
    return {
      ...first,
      counts: { passed: first.passed, failed: first.missed.length },
      failed: listed('✗', first.missed),
      missed: '',
    }
  }
  const again = await play('journeysAlone.json', browser, 1 / share, '--last-failed', '--workers=1', ...which)
  const failed = new Set(again.missed.map(({ id }) => id))
  const unsteady = first.missed.filter(({ id }) => !failed.has(id))
  return {
    ok: again.ok,
    output: again.output,
    seconds: first.seconds + again.seconds,
    counts: { passed: first.passed + again.passed, failed: again.missed.length, unsteady: again.passed },
    failed: listed('✗', again.missed),
    missed: listed('~', unsteady),
  }
}

async function browserBuilds(): Promise<Outcome> {
  const started = performance.now()
  await buildWeb()
  await buildWeb({ gallery: true })
  return { ok: true, output: '', seconds: (performance.now() - started) / 1000 }
}

async function phoneBundles(): Promise<Outcome> {
  const started = performance.now()
  await buildPhones()
  return { ok: true, output: '', seconds: (performance.now() - started) / 1000 }
}

const lint: Step = {
  name: 'Format and lint',
  blame: 'The code has formatting or lint errors. "npm run fix" fixes most of them.',
  work: () => run('biome', ['check', '.', '--max-diagnostics=50']),
}
const types: Step = { name: 'Types', blame: 'The type check failed.', work: () => run('tsc', ['--noEmit']) }

const TEXTS = /^src\/i18n\/zh\//

/** What differs from the last commit. Every test reads the texts in some way, so their own test stands for them. */
async function changedFiles(): Promise<string[]> {
  const listed = await Promise.all([
    run('git', ['diff', '--name-only', '--diff-filter=d', '--relative', 'HEAD']),
    run('git', ['ls-files', '--others', '--exclude-standard']),
  ])
  const refused = listed.find(({ ok }) => !ok)
  if (refused) throw new Error(refused.output)
  const files = listed.flatMap(({ output }) => output.split('\n')).filter(Boolean)
  const texts = files.some(file => TEXTS.test(file)) ? ['src/i18n/texts.test.ts'] : []
  return [...files.filter(file => !TEXTS.test(file)), ...texts]
}

const quick: Step[][] = [
  [
    lint,
    types,
    {
      name: 'Unit tests of the change',
      blame: 'A unit test failed.',
      work: async () => unitTests('related', ...(await changedFiles()), '--passWithNoTests'),
    },
  ],
]

const builds: Step = { name: 'Browser apps', blame: 'The browser app failed to build.', work: browserBuilds }

// Steps of one row run side by side.
const everything: Step[][] = [
  [
    lint,
    types,
    { name: 'Phone bundles', blame: 'The phone apps failed to bundle.', work: phoneBundles },
    builds,
  ],
  [
    { name: 'Unit tests', blame: 'A unit test failed.', work: () => unitTests() },
    {
      name: 'Android compiler',
      blame: "Android's JavaScript engine can't compile the app.",
      work: () => compileForPhones('android'),
    },
    {
      name: 'iOS compiler',
      blame: "The iPhone's JavaScript engine can't compile the app.",
      work: () => compileForPhones('ios'),
    },
  ],
  // Alone: what else needs the machine would make them miss their moments.
  [{ name: 'Journeys', blame: 'A journey failed.', work: () => journeys() }],
]

function part(): Step[][] {
  const files = journeyFiles()
  const units: Step = {
    name: 'Unit tests',
    blame: 'A unit test failed.',
    work: () => unitTests(...wanted, '--passWithNoTests'),
  }
  if (files.length === 0) return [[units]]
  const played: Step = {
    name: 'Journeys',
    blame: 'A journey failed.',
    work: () => journeys(...files.map(file => `/${file.replaceAll('.', '\\.')}$`)),
  }
  return [
    [units],
    [{ name: 'Phone bundles', blame: 'The phone apps failed to bundle.', work: phoneBundles }],
    [builds],
    [played],
  ]
}

const total: Counts = { passed: 0, failed: 0 }
const failures: string[] = []

async function take(step: Step): Promise<void> {
  let outcome: Awaited<ReturnType<Step['work']>>
  try {
    outcome = await step.work()
  } catch (error) {
    outcome = { ok: false, output: String(error instanceof Error ? error.message : error), seconds: 0 }
  }
  const { ok, output, seconds, counts, failed, missed } = outcome
  total.passed += counts ? counts.passed : Number(ok)
  total.failed += counts ? Math.max(counts.failed, Number(!ok)) : Number(!ok)
  const detail = counts
    ? [
        '',
        `${counts.passed} passed`,
        ...(counts.unsteady ? [`${counts.unsteady} of them only on retry`] : []),
        ...(counts.failed ? [`${counts.failed} failed`] : []),
      ].join(', ')
    : ''
  console.log(`${ok ? '✓' : '✗'} ${step.name} (${seconds.toFixed(1)} s${detail})`)
  if (missed) console.log(`\n${missed}\n`)
  if (!ok)
    failures.push(
      [`${step.name}: ${step.blame}`, failed, output.trim().slice(-8000)].filter(Boolean).join('\n\n'),
    )
}

const rows = process.argv.includes('--quick') ? quick : wanted.length > 0 ? part() : everything
for (const row of rows) await Promise.all(row.map(take))
for (const failure of failures) console.log(`\n── ${failure}`)
if (wanted.length > 0 && total.passed + total.failed === 0) {
  console.log(`\nNo test or journey matches ${wanted.join(' or ')}.`)
  process.exit(1)
}
console.log(`\n${total.passed} passed, ${total.failed} failed`)
process.exit(failures.length ? 1 : 0)
