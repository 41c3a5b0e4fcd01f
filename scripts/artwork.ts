// Draws the app's icon files from the brand mark: node scripts/artwork.ts. Run it when the mark changes.
import path from 'node:path'
import { chromium } from '@playwright/test'
import {
  TARN_BRAND_CORAL,
  TARN_BRAND_CORAL_FOLD,
  TARN_LOGO_FOLD_PATHS,
  TARN_LOGO_PATH,
  TARN_LOGO_VIEW_BOX,
} from '../src/ui/theme/brandGeometry.ts'
import { findBrowser } from './browser.ts'
import { root } from './run.ts'

interface Picture {
  file: string
  side: number
  /** How much of the side the mark takes. Android cuts an adaptive icon down to its middle 61 %. */
  mark: number
  background?: string
  /** For pictures that the system tints itself. */
  color?: string
}

const PICTURES: readonly Picture[] = [
  { file: 'assets/icon.png', side: 1024, mark: 0.6, background: 'linear-gradient(#fffdfa, #f3ede5)' },
  { file: 'assets/icon-foreground.png', side: 1024, mark: 0.42 },
  { file: 'assets/icon-monochrome.png', side: 1024, mark: 0.42, color: '#ffffff' },
  { file: 'assets/splash.png', side: 512, mark: 1 },
  { file: 'assets/notification.png', side: 96, mark: 0.92, color: '#ffffff' },
  { file: 'assets/favicon.png', side: 64, mark: 0.94 },
  { file: 'src/ui/artwork/tarn-mark.png', side: 216, mark: 1 },
]

function page({ side, mark, background = 'none', color }: Picture): string {
  const folds = color
    ? ''
    : TARN_LOGO_FOLD_PATHS.map(d => `<path d="${d}" fill="${TARN_BRAND_CORAL_FOLD}"/>`).join('')
  return `<body style="margin:0;height:100vh;display:grid;place-items:center;background:${background}">
    <svg width="${side * mark}" viewBox="${TARN_LOGO_VIEW_BOX}">
      <path d="${TARN_LOGO_PATH}" fill="${color ?? TARN_BRAND_CORAL}"/>${folds}
    </svg></body>`
}

const executablePath = await findBrowser()
const browser = await chromium.launch(executablePath ? { executablePath } : {})
for (const picture of PICTURES) {
  const { file, side } = picture
  const tab = await browser.newPage({ viewport: { width: side, height: side } })
  await tab.setContent(page(picture))
  await tab.screenshot({ path: path.join(root, file), omitBackground: true })
  await tab.close()
}
await browser.close()
