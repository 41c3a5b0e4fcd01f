// Draws the harbour behind the windows. Its lights can be switched in one of the windows.
import { type CanvasContext, fillRect } from './canvas.ts'

export interface HarborWallpaperSettings {
  /** Whether the lamp of the lighthouse is on. */
  lamp: boolean
  /** Whether the fog horn is on. It can't be seen or heard. */
  horn: boolean
  /** Whether the lanterns in the harbour are on. */
  harbour: boolean
  /** Brightness of the lamp, from 0 to 1. */
  brightness: number
  night: boolean
}

export function drawWallpaper(
  pen: CanvasContext,
  { width, height }: { width: number; height: number },
  wallpaper: HarborWallpaperSettings,
): void {
  const { lamp, harbour: areLanternsLit, brightness, night } = wallpaper
  const sky = pen.createLinearGradient(0, 0, 0, height)
  sky.addColorStop(0, night ? '#101a33' : '#6fb2e0')
  sky.addColorStop(0.62, night ? '#3d4f78' : '#d8ecf6')
  pen.fillStyle = sky
  pen.fillRect(0, 0, width, height)
  const tower = { x: width * 0.8, y: height * 0.36 }
  if (lamp) {
    const beam = pen.createLinearGradient(tower.x, 0, tower.x - 900, 0)
    beam.addColorStop(0, `rgba(255, 236, 160, ${0.25 + brightness * 0.7})`)
    beam.addColorStop(1, 'rgba(255, 236, 160, 0)')
    pen.fillStyle = beam
    pen.beginPath()
    pen.moveTo(tower.x, tower.y)
    pen.lineTo(tower.x - 900, tower.y - 190)
    pen.lineTo(tower.x - 900, tower.y + 90)
    pen.fill()
  }
  fillRect(pen, { x: 0, y: height * 0.72, width, height }, night ? '#14233f' : '#2f7fa8')
  for (let stripe = 0; stripe < 6; stripe++) {
    const half = 17 + stripe * 2
    const y = tower.y + 22 + stripe * 44
    fillRect(pen, { x: tower.x - half, y, width: half * 2, height: 44 }, stripe % 2 ? '#f6f0e6' : '#d64038')
  }
  fillRect(pen, { x: tower.x - 14, y: tower.y - 14, width: 28, height: 36 }, lamp ? '#fff3b8' : '#58636e', 5)
  fillRect(pen, { x: tower.x - 18, y: tower.y - 22, width: 36, height: 10 }, '#b5322b', 4)
  if (!areLanternsLit) return
  for (let lantern = 0; lantern < 9; lantern++) {
    const x = 60 + lantern * 96
    fillRect(pen, { x, y: height * 0.72 - 12, width: 9, height: 9 }, '#ffd98a', 5)
    fillRect(pen, { x: x + 2, y: height * 0.73, width: 5, height: 46 }, 'rgba(255, 217, 138, 0.3)', 2)
  }
}
