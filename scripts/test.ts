// npm test: runs all checks, from formatting to journeys in the browser.
// npm test -- tasks drawer: only runs unit tests and journeys whose file or folder contains one of these words.
// npm run check (--quick): checks formatting and types, and runs the unit tests that the current change affects.
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import path from 'node:path'
import { stripVTControlCharacters } from 'node:util'
import { findBrowser } from './findBrowser.ts'
import { measureProcessors } from './measureProcessors.ts'
import { buildPhones, compileToBytecode } from './phoneBuild.ts'
import { type CommandResult, root, run } from './run.ts'
import { buildWeb } from './webBuild.ts'

interface Counts {
  passed: number
  failed: number
  /** How many of the passed tests failed at their first attempt. */
  flaky?: number
}

interface Step {
  name: string
  failureMessage: string
  run: () => Promise<CommandResult & { counts?: Counts; failed?: string; flakyJourneys?: string }>
}

const reports = path.join(root, '.cache/reports')
mkdirSync(reports, { recursive: true })

function readReport(name: string): Record<string, unknown> | null {
  const file = path.join(reports, name)
  return existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : null
}

const nameFilters = process.argv.slice(2).filter(word => !word.startsWith('-'))

function findJourneyFiles(): string[] {
  return readdirSync(path.join(root, 'journeys')).filter(
    file =>
      file.endsWith('.journey.ts') &&
      nameFilters.some(word => file.toLowerCase().includes(word.toLowerCase())),
  )
}

/**
 * Lists the failed tests by name. Only the end of the other output is printed, so the first failures of a long run
 * would be missing there.
 */
function formatFailedUnitTests(report: Record<string, unknown> | null): string {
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

async function runUnitTests(...args: string[]) {
  rmSync(path.join(reports, 'unit.json'), { force: true })
  const outcome = await run('vitest', [
    ...args,
    '--run',
    '--reporter=default',
    '--reporter=json',
    `--outputFile.json=${path.join(reports, 'unit.json')}`,
  ])
  const report = readReport('unit.json')
  const counts = { passed: Number(report?.numPassedTests ?? 0), failed: Number(report?.numFailedTests ?? 0) }
  return { ...outcome, counts, failed: formatFailedUnitTests(report) }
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

interface FailedJourney {
  id: string
  /** Titles of the file, the phone and the journey. */
  name: string
  errorText: string
}

function findFailedJourneys(suites: readonly Suite[], parentTitles: readonly string[] = []): FailedJourney[] {
  return suites.flatMap(({ title, specs, suites = [] }) => {
    const titles = [...parentTitles, title]
    const failedSpecs = specs.filter(({ ok }) => !ok)
    return [
      ...failedSpecs.map(({ title, id, tests }) => {
        const errors = tests.flatMap(({ results }) => results.flatMap(({ error }) => error?.message ?? []))
        const errorText = errors.map(message => stripVTControlCharacters(message).trim().slice(0, 1500))
        return { id, name: [...titles, title].join(' › '), errorText: errorText.join('\n') }
      }),
      ...findFailedJourneys(suites, titles),
    ]
  })
}

const formatJourneys = (mark: string, journeys: readonly FailedJourney[]) =>
  journeys.map(({ name, errorText }) => `${mark} ${name}\n${errorText}`).join('\n\n')

/** Some journeys have the seed in their names. The second run has to use the same seed, or it wouldn't find them. */
const seed = process.env.SEED ?? String(Math.floor(Math.random() * 1e9))

async function runPlaywright(
  report: string,
  browser: string | null,
  timeoutFactor: number,
  ...args: string[]
) {
  const file = path.join(reports, report)
  rmSync(file, { force: true })
  const outcome = await run(
    'playwright',
    ['test', '--config', 'journeys/playwright.config.ts', '--reporter=line,json', ...args],
    {
      SEED: seed,
      PATIENCE: String(timeoutFactor),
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
    failedJourneys: findFailedJourneys(suites ?? []),
    /** The run failed for a reason outside of the journeys, so there is no use in running them again. */
    isAborted: !stats || (errors ?? []).length > 0,
  }
}

/**
 * Runs journeys in parallel, then repeats the failed ones one at a time. Only those that fail again count as failed.
 */
async function runJourneys(...args: string[]) {
  const browser = await findBrowser()
  // If the browser can't start, report that once here, and not for each journey.
  const { chromium } = await import('@playwright/test')
  await (await chromium.launch(browser ? { executablePath: browser } : {})).close()
  const { processors, relativeSpeed } = await measureProcessors()
  // Journeys wait for more than half of their time, so there can be more of them than processors. On slow or busy
  // processors, fewer run in parallel and their timeouts are longer. But there is always at least one for every two
  // processors.
  const workers = Math.max(Math.ceil(processors / 2), Math.round(1.25 * processors * relativeSpeed))
  // Traces take a tenth of the time, and the second run would delete those of the first.
  const parallelArgs = [`--workers=${workers}`, '--trace=off']
  const first = await runPlaywright('journeys.json', browser, 1 / relativeSpeed, ...parallelArgs, ...args)
  if (first.failedJourneys.length === 0 || first.isAborted) {
    return {
      ...first,
      counts: { passed: first.passed, failed: first.failedJourneys.length },
      failed: formatJourneys('✗', first.failedJourneys),
      flakyJourneys: '',
    }
  }
  const second = await runPlaywright(
    'journeysAlone.json',
    browser,
    1 / relativeSpeed,
    '--last-failed',
    '--workers=1',
    ...args,
  )
  const failed = new Set(second.failedJourneys.map(({ id }) => id))
  const flaky = first.failedJourneys.filter(({ id }) => !failed.has(id))
  return {
    ok: second.ok,
    output: second.output,
    seconds: first.seconds + second.seconds,
    counts: {
      passed: first.passed + second.passed,
      failed: second.failedJourneys.length,
      flaky: second.passed,
    },
    failed: formatJourneys('✗', second.failedJourneys),
    flakyJourneys: formatJourneys('~', flaky),
  }
}

async function buildBrowserApps(): Promise<CommandResult> {
  const started = performance.now()
  await buildWeb()
  await buildWeb({ gallery: true })
  return { ok: true, output: '', seconds: (performance.now() - started) / 1000 }
}

async function bundlePhoneApps(): Promise<CommandResult> {
  const started = performance.now()
  await buildPhones()
  return { ok: true, output: '', seconds: (performance.now() - started) / 1000 }
}

const lint: Step = {
  name: 'Format and lint',
  failureMessage: 'The code has formatting or lint errors. "npm run fix" fixes most of them.',
  run: () => run('biome', ['check', '.', '--max-diagnostics=50']),
}
const types: Step = {
  name: 'Types',
  failureMessage: 'The type check failed.',
  run: () => run('tsc', ['--noEmit']),
}

const TRANSLATIONS = /^src\/i18n\/zh\//

/**
 * Files that differ from the last commit. Nearly all tests depend on the translations in some way, so a changed
 * translation only selects the test of the translations.
 */
async function changedFiles(): Promise<string[]> {
  const listed = await Promise.all([
    run('git', ['diff', '--name-only', '--diff-filter=d', '--relative', 'HEAD']),
    run('git', ['ls-files', '--others', '--exclude-standard']),
  ])
  const refused = listed.find(({ ok }) => !ok)
  if (refused) throw new Error(refused.output)
  const files = listed.flatMap(({ output }) => output.split('\n')).filter(Boolean)
  const texts = files.some(file => TRANSLATIONS.test(file)) ? ['src/i18n/texts.test.ts'] : []
  return [...files.filter(file => !TRANSLATIONS.test(file)), ...texts]
}

const quickStages: Step[][] = [
  [
    lint,
    types,
    {
      name: 'Unit tests of the change',
      failureMessage: 'A unit test failed.',
      run: async () => runUnitTests('related', ...(await changedFiles()), '--passWithNoTests'),
    },
  ],
]

const builds: Step = {
  name: 'Browser apps',
  failureMessage: 'The browser app failed to build.',
  run: buildBrowserApps,
}

// The steps of a stage run in parallel.
const allStages: Step[][] = [
  [
    lint,
    types,
    { name: 'Phone bundles', failureMessage: 'The phone apps failed to bundle.', run: bundlePhoneApps },
    builds,
  ],
  [
    { name: 'Unit tests', failureMessage: 'A unit test failed.', run: () => runUnitTests() },
    {
      name: 'Android compiler',
      failureMessage: "Android's JavaScript engine can't compile the app.",
      run: () => compileToBytecode('android'),
    },
    {
      name: 'iOS compiler',
      failureMessage: "The iPhone's JavaScript engine can't compile the app.",
      run: () => compileToBytecode('ios'),
    },
  ],
  // Run the journeys alone. Other work on the machine would disturb their timing.
  [{ name: 'Journeys', failureMessage: 'A journey failed.', run: () => runJourneys() }],
]

function filteredStages(): Step[][] {
  const files = findJourneyFiles()
  const units: Step = {
    name: 'Unit tests',
    failureMessage: 'A unit test failed.',
    run: () => runUnitTests(...nameFilters, '--passWithNoTests'),
  }
  if (files.length === 0) return [[units]]
  const played: Step = {
    name: 'Journeys',
    failureMessage: 'A journey failed.',
    run: () => runJourneys(...files.map(file => `/${file.replaceAll('.', '\\.')}$`)),
  }
  return [
    [units],
    [{ name: 'Phone bundles', failureMessage: 'The phone apps failed to bundle.', run: bundlePhoneApps }],
    [builds],
    [played],
  ]
}

const total: Counts = { passed: 0, failed: 0 }
const failures: string[] = []

async function runStep(step: Step): Promise<void> {
  let outcome: Awaited<ReturnType<Step['run']>>
  try {
    outcome = await step.run()
  } catch (error) {
    outcome = { ok: false, output: String(error instanceof Error ? error.message : error), seconds: 0 }
  }
  const { ok, output, seconds, counts, failed, flakyJourneys } = outcome
  total.passed += counts ? counts.passed : Number(ok)
  total.failed += counts ? Math.max(counts.failed, Number(!ok)) : Number(!ok)
  const detail = counts
    ? [
        '',
        `${counts.passed} passed`,
        ...(counts.flaky ? [`${counts.flaky} of them only on retry`] : []),
        ...(counts.failed ? [`${counts.failed} failed`] : []),
      ].join(', ')
    : ''
  console.log(`${ok ? '✓' : '✗'} ${step.name} (${seconds.toFixed(1)} s${detail})`)
  if (flakyJourneys) console.log(`\n${flakyJourneys}\n`)
  if (!ok)
    failures.push(
      [`${step.name}: ${step.failureMessage}`, failed, output.trim().slice(-8000)]
        .filter(Boolean)
        .join('\n\n'),
    )
}

const stages = process.argv.includes('--quick')
  ? quickStages
  : nameFilters.length > 0
    ? filteredStages()
    : allStages
for (const stage of stages) await Promise.all(stage.map(runStep))
for (const failure of failures) console.log(`\n── ${failure}`)
if (nameFilters.length > 0 && total.passed + total.failed === 0) {
  console.log(`\nNo test or journey matches ${nameFilters.join(' or ')}.`)
  process.exit(1)
}
console.log(`\n${total.passed} passed, ${total.failed} failed`)
process.exit(failures.length ? 1 : 0)
