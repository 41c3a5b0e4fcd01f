// The windows of the demo computer and their content.
import type { Rect } from './canvas.ts'
import { createSlider, createTextField, createTextLabel, createToggleSwitch } from './canvasWidgets.ts'
import { ScrollableWidgetPanel } from './scrollableWidgetPanel.ts'
import type { HarborWallpaperSettings } from './wallpaper.ts'

/**
 * Builds the three windows that the desktop starts with, all of them open. The harbour controls
 * read and change the wallpaper object passed in, not a copy, so whatever draws from that same
 * object shows a change at its next draw. Another call makes new panels with their own scroll
 * position, while the wallpaper and clipboard objects stay shared.
 */
export interface DesktopWindow {
  id: string
  title: string
  appName: string
  /** Color of the app's icon in the dock. */
  color: string
  box: Rect
  isOpen: boolean
  panel: ScrollableWidgetPanel
}

export function createDesktopWindows(
  wallpaper: HarborWallpaperSettings,
  clipboard: { text: string },
): DesktopWindow[] {
  // Reads the setting through a getter at the time of drawing, so the switch also follows changes
  // made elsewhere.
  const lightSwitch = (label: string, y: number, name: 'lamp' | 'horn' | 'harbour') =>
    createToggleSwitch(
      label,
      28,
      y,
      () => wallpaper[name],
      () => {
        wallpaper[name] = !wallpaper[name]
      },
    )
  const control = new ScrollableWidgetPanel([
    lightSwitch('Lighthouse lamp', 20, 'lamp'),
    createSlider(
      'Brightness',
      28,
      72,
      () => wallpaper.brightness,
      value => {
        wallpaper.brightness = value
      },
    ),
    lightSwitch('Fog horn', 124, 'horn'),
    lightSwitch('Harbour lanterns', 176, 'harbour'),
    createTextLabel(() => (wallpaper.lamp ? 'Ships can see the harbour.' : 'The lamp is out.'), 28, 232, {
      color: '#5b6976',
    }),
  ])
  const log = createTextField(
    { x: 20, y: 20, width: 400, height: 190 },
    { hint: 'Write tonight’s log', clipboard },
  )
  const tides = Array.from({ length: 28 }, (_, tide) => {
    const minutes = 134 + tide * 373
    // Wraps the running minutes into a time of day: tide 4 has 1626 minutes, which is hour 27 and
    // minute 6, shown as 03:06.
    const at = `${String(Math.floor(minutes / 60) % 24).padStart(2, '0')}:${String(minutes % 60).padStart(2, '0')}`
    // Even tides are high water, from 3.1 to 3.7 m, and odd ones low water, from 0.6 to 1.0 m.
    const level = (tide % 2 ? 0.6 + (tide % 5) * 0.1 : 3.1 + (tide % 7) * 0.1).toFixed(1)
    return createTextLabel(
      `${at}    ${tide % 2 ? 'Low water ' : 'High water'}    ${level} m`,
      24,
      16 + tide * 34,
    )
  })
  return [
    {
      ...{ id: 'tides', title: 'This week’s tides', appName: 'Tides', color: '#2b8a86' },
      ...{ box: { x: 700, y: 330, width: 360, height: 330 }, isOpen: true },
      panel: new ScrollableWidgetPanel(tides, '#f6fafb'),
    },
    {
      ...{ id: 'notes', title: 'Night log', appName: 'Notes', color: '#c98a1b' },
      ...{ box: { x: 560, y: 70, width: 440, height: 270 }, isOpen: true },
      panel: new ScrollableWidgetPanel([log], '#fffdf6'),
    },
    {
      ...{ id: 'harbour', title: 'Harbour control', appName: 'Harbour', color: '#b5322b' },
      ...{ box: { x: 60, y: 90, width: 476, height: 320 }, isOpen: true },
      panel: control,
    },
  ]
}
