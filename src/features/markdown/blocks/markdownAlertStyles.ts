// Icons and colors of the five kinds of alert, such as "Note" and "Warning".

import type { IconDescriptor } from '@/ui/icons/Icon'
import { createIconDescriptor, createStrokedPath } from '@/ui/icons/iconDescriptor'
import type { Palette, Scheme } from '@/ui/theme/theme'
import type { MarkdownAlertKind } from '../text/markdownTree'

/**
 * Maps each kind of alert to a glyph and a tone, and resolves these to an icon and a color. The
 * two steps are separate because the color depends on the current palette and scheme, while the
 * tables are constants built once when the module loads. Callers look up the kind first, then pass
 * the tone to the color function and use the glyph as a key for the icon.
 */
type AlertGlyph = 'circle-info' | 'light-bulb' | 'exclamation-triangle' | 'exclamation-circle-bold'
type AlertTone = 'info' | 'success' | 'merged' | 'warning' | 'critical'

/**
 * Five kinds share four glyphs: note and important have the same icon and differ only in tone and
 * title. The Record type demands an entry for each kind, so a new kind fails type checking until
 * it is added here.
 */
export const MARKDOWN_ALERTS: Readonly<Record<MarkdownAlertKind, { glyph: AlertGlyph; tone: AlertTone }>> = {
  note: { glyph: 'circle-info', tone: 'info' },
  tip: { glyph: 'light-bulb', tone: 'success' },
  important: { glyph: 'circle-info', tone: 'merged' },
  warning: { glyph: 'exclamation-triangle', tone: 'warning' },
  caution: { glyph: 'exclamation-circle-bold', tone: 'critical' },
}

/** The color of merged branches, which isn't part of the palette. */
export const MERGED_TONE: Readonly<Record<Scheme, string>> = { light: '#615fff', dark: '#8d8cff' }

/**
 * Most tones are palette colors under another name, such as critical for `danger`. Merged is the
 * exception and needs the scheme to choose between two fixed values.
 */
export function markdownAlertColor(tone: AlertTone, colors: Palette, scheme: Scheme): string {
  switch (tone) {
    case 'info':
      return colors.accent
    case 'success':
      return colors.success
    case 'merged':
      return MERGED_TONE[scheme]
    case 'warning':
      return colors.warning
    case 'critical':
      return colors.danger
  }
}

/**
 * The hand-written shapes are painted in `currentColor` instead of a fixed value, so one
 * descriptor serves any tone and both schemes.
 */
export const ALERT_GLYPHS: Readonly<Record<AlertGlyph, IconDescriptor>> = {
  'circle-info': createIconDescriptor(
    'circle-info',
    createStrokedPath('M12 21.25a9.25 9.25 0 1 0 0-18.5 9.25 9.25 0 0 0 0 18.5ZM12 11.25v5'),
    {
      tag: 'circle',
      attrs: { cx: '12', cy: '8', r: '1', fill: 'currentColor', stroke: 'currentColor', strokeWidth: '0.25' },
    },
  ),
  'light-bulb': createIconDescriptor(
    'light-bulb',
    createStrokedPath(
      'M9.25 17.25v-1.4c0-.8-.42-1.52-1.02-2.06A6.25 6.25 0 1 1 18.25 9c0 1.88-.95 3.6-2.48 4.79-.6.54-1.02 1.26-1.02 2.06v1.4M9.25 17.25h5.5M9.25 17.25v1.5a2.5 2.5 0 0 0 2.5 2.5h.5a2.5 2.5 0 0 0 2.5-2.5v-1.5',
    ),
  ),
  'exclamation-triangle': createIconDescriptor(
    'exclamation-triangle',
    createStrokedPath('M12 9v4.25M12 16.5v.01'),
    createStrokedPath(
      'M10.27 4.02 2.9 16.78A2 2 0 0 0 4.63 19.78h14.74a2 2 0 0 0 1.73-3L13.73 4.02a2 2 0 0 0-3.46 0Z',
      { strokeLinecap: 'square' },
    ),
  ),
  'exclamation-circle-bold': createIconDescriptor(
    'exclamation-circle-bold',
    {
      tag: 'circle',
      attrs: { cx: '12', cy: '12', r: '9.25', stroke: 'currentColor', strokeWidth: '1.5', fill: 'none' },
    },
    {
      tag: 'path',
      attrs: {
        d: 'M10.85 7.6a1.15 1.15 0 0 1 2.3 0l-.3 5.2a.85.85 0 0 1-1.7 0l-.3-5.2Z',
        fill: 'currentColor',
      },
    },
    { tag: 'circle', attrs: { cx: '11.9999', cy: '15.8998', r: '1.1', fill: 'currentColor' } },
  ),
}
