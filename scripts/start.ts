// npm start: opens the app in a browser, paired with a demo desktop that also serves its files.
// - --local: only accept connections from this machine, and print no QR code for phones
// - --port 4310: use another port
// - --dev (npm run dev): reload the app when its source changes
import { spawn } from 'node:child_process'
import path from 'node:path'
import { parseArgs } from 'node:util'
import { runDemoDesktop, startDemoDesktop } from '@tarn/demo-desktop'
import { quietEnv, root } from './run.ts'
import { buildWeb } from './webBuild.ts'

const { values } = parseArgs({
  options: {
    dev: { type: 'boolean', default: false },
    local: { type: 'boolean', default: false },
    port: { type: 'string', default: '4310' },
  },
})
const folder = path.join(root, '.cache/desktop')

if (values.dev) await startDevServer()
else {
  const web = await buildWeb()
  await runDemoDesktop({ folder, web, port: Number(values.port), network: !values.local })
}

async function startDevServer(): Promise<void> {
  const app = 'http://localhost:8081'
  const desktop = await startDemoDesktop({ folder, port: Number(values.port), appOrigins: [app] })
  const { CI: _, ...env } = quietEnv
  const server = spawn('expo', ['start', '--web', '--port', '8081'], {
    cwd: root,
    env: { ...process.env, ...env, BROWSER: 'none', EXPO_PUBLIC_TARN_GALLERY: '1' },
    stdio: ['inherit', 'inherit', 'inherit'],
  })
  const link = new URL(await desktop.newPairingLink('app'))
  console.log(`\n  Open the app (it asks once before it pairs): ${app}/pair${link.search}\n`)
  const shutDown = () => {
    server.kill()
    void desktop.close().finally(() => process.exit(0))
  }
  process.once('SIGINT', shutDown)
  process.once('SIGTERM', shutDown)
  server.once('exit', shutDown)
}
