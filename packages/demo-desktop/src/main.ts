// Usage: npx node packages/demo-desktop/src/main.ts --web dist/web --port 4310 --data .cache/desktop --network
import { parseArgs } from 'node:util'
import { runDemoDesktop } from './runDemoDesktop.ts'

/**
 * Throws on unknown options, so a mistyped name stops the start.
 */
const { values } = parseArgs({
  options: {
    web: { type: 'string' },
    port: { type: 'string' },
    data: { type: 'string', default: '.cache/demo-desktop' },
    network: { type: 'boolean', default: false },
    plain: { type: 'boolean', default: false },
  },
})

// Leaves out `web` and `port` if they are missing or empty. `--port 0` is still passed on, as the
// text "0" is truthy.
await runDemoDesktop({
  folder: values.data,
  network: values.network,
  plain: values.plain,
  ...(values.web && { web: values.web }),
  ...(values.port && { port: Number(values.port) }),
})
