// Generates the app's icon files from the brand mark. Run `node scripts/artwork.ts` when the mark changes.
import path from 'node:path'
import { chromium } from '@playwright/test'
import {
  TARN_BRAND_CORAL,
  TARN_BRAND_CORAL_FOLD,
  TARN_LOGO_FOLD_PATHS,
  TARN_LOGO_PATH,
  TARN_LOGO_VIEW_BOX,
} from '../src/ui/theme/logoAndTarnbotFaces.ts'
import { findBrowser } from './findBrowser.ts'
import { root } from './run.ts'

interface IconFile {
  file: string
  size: number
  /** Width of the brand mark, as a fraction of the icon's width. Android crops adaptive icons to their middle 61 %. */
  markScale: number
  background?: string
  /** Color of the mark in icons that the system tints. */
  color?: string
}

const ICON_FILES: readonly IconFile[] = [
  { file: 'assets/icon.png', size: 1024, markScale: 0.6, background: 'linear-gradient(#fffdfa, #f3ede5)' },
  { file: 'assets/icon-foreground.png', size: 1024, markScale: 0.42 },
  { file: 'assets/icon-monochrome.png', size: 1024, markScale: 0.42, color: '#ffffff' },
  { file: 'assets/splash.png', size: 512, markScale: 1 },
  { file: 'assets/notification.png', size: 96, markScale: 0.92, color: '#ffffff' },
  { file: 'assets/favicon.png', size: 64, markScale: 0.94 },
  { file: 'src/ui/artwork/tarn-mark.png', size: 216, markScale: 1 },
]

function iconHtml({ size, markScale, background = 'none', color }: IconFile): string {
  const folds = color
    ? ''
    : TARN_LOGO_FOLD_PATHS.map(d => `<path d="${d}" fill="${TARN_BRAND_CORAL_FOLD}"/>`).join('')
  return `<body style="margin:0;height:100vh;display:grid;place-items:center;background:${background}">
    <svg width="${size * markScale}" viewBox="${TARN_LOGO_VIEW_BOX}">
      <path d="${TARN_LOGO_PATH}" fill="${color ?? TARN_BRAND_CORAL}"/>${folds}
    </svg></body>`
}

const executablePath = await findBrowser()
const browser = await chromium.launch(executablePath ? { executablePath } : {})
for (const picture of ICON_FILES) {
  const { file, size } = picture
  const tab = await browser.newPage({ viewport: { width: size, height: size } })
  await tab.setContent(iconHtml(picture))
  await tab.screenshot({ path: path.join(root, file), omitBackground: true })
  await tab.close()
}
await browser.close()
