// All icons of the app. Those marked "lucide" and "simple-icons" come from these free sets (see LICENSES.md in this
// folder). The others are our own drawings in the same style.
import {
  createFilledIcon,
  createFilledPath,
  createIconDescriptor,
  createOutlineIcon,
  createStrokedPath,
  type IconDescriptor,
  type IconSvgElement,
} from './iconDescriptor'

/**
 * Goes into the `source` field of the icons that we drew ourselves, where the others name their
 * set and the icon in it, such as "lucide/plus". It has no effect on the drawing. The argument
 * still matters, because the functions that create icons take the source first and the paths after
 * it, and both are plain strings. If the source is forgotten, the code still compiles, but the
 * first path is taken for the source: `createOutlineIcon('M5 12h14')` has no elements and draws an
 * empty picture. The constant must stay above `TARN_ICONS`, which reads it while the module loads.
 */
const OWN_SOURCE = 'own'

/**
 * Three circles of radius 1 around (5, 12), (12, 12) and (19, 12). Each consists of two half arcs,
 * because an arc that ends where it starts draws nothing. `more` uses this path twice. The stroke
 * alone, 1.5 wide, would cover the ring from radius 0.25 to 1.75 and leave a pinhole, which the
 * filled copy closes. The stroked copy lets `strokeWidth` change the size of the dots: the radius
 * is 1 + 1.5 / 2 = 1.75 by default, and 2.5 with a width of 3. The centers are 7 apart, so the
 * dots touch at a width of 5.
 */
const DOTS =
  'M4 12a1 1 0 1 0 2 0a1 1 0 1 0-2 0ZM11 12a1 1 0 1 0 2 0a1 1 0 1 0-2 0ZM18 12a1 1 0 1 0 2 0a1 1 0 1 0-2 0Z'

/**
 * The frame of a window as a filled shape. The outer outline runs from 1.75 to 22.25 across and
 * from 3.25 to 20.75 down, and the inner one lies 1.5 further in on each side. The even-odd rule
 * of `createFilledPath` turns the inner outline into a hole, so the result looks like a line of
 * the usual width 1.5. The corner radii, 2.75 and 1.25, also differ by 1.5, which keeps the band
 * equally thick around the corners. Because this is a fill, `strokeWidth` does not change the
 * frame; in `tabs` it only changes the line across the window.
 */
const WINDOW =
  'M4.5 3.25h15A2.75 2.75 0 0 1 22.25 6v12a2.75 2.75 0 0 1-2.75 2.75h-15A2.75 2.75 0 0 1 1.75 18V6A2.75 2.75 0 0 1 4.5 3.25ZM4.5 4.75A1.25 1.25 0 0 0 3.25 6v12a1.25 1.25 0 0 0 1.25 1.25h15A1.25 1.25 0 0 0 20.75 18V6a1.25 1.25 0 0 0-1.25-1.25Z'

/**
 * Creates one upright bar of the waveform, in units of the 24-unit view box. `x` is the left edge,
 * not the center, so the bar covers `x` to `x + 2.25`. The caller only chooses the height; the
 * vertical position follows from it. Neither number is checked: a bar higher than 24 would start
 * above the view box and be cut off at both ends. The function is used while the module loads, to
 * build `WAVEFORM`, and not when an icon is rendered.
 */
function bar(x: number, height: number): IconSvgElement {
  // The bar is centered on y = 12, the middle of the view box, so bars of different heights grow
  // equally up and down. A height of 14.25, for example, gives y = 12 - 7.125 = 4.875, and the bar
  // ends at 19.125. The numbers become strings because `attrs` only holds strings;
  // `buildElementProps` passes them on unchanged, and only a stroke width is ever turned back into
  // a number.
  const box = { x: String(x), y: String(12 - height / 2), width: '2.25', height: String(height) }
  // The corner radius is half the width of 2.25, which makes both ends semicircles. If the width
  // changes, both radii must change too, or the ends become flatter or stop being round. A bar
  // also needs a height of at least 2.25, since SVG limits the vertical radius to half the height.
  // There is no `stroke`, so `buildElementProps` adds no stroke width, and the `strokeWidth` of an
  // icon leaves the bars as they are. "currentColor" is replaced by the icon's color when the
  // shape is drawn.
  return { tag: 'rect', attrs: { ...box, rx: '1.125', ry: '1.125', fill: 'currentColor' } }
}

/**
 * The left edges are about 4 apart and a bar is 2.25 wide, which leaves gaps of about 1.75. The
 * group reaches from 2.874 to 18.876 + 2.25 = 21.126, so its middle is at x = 12. The highest bar
 * reaches from about 2.87 to 21.13, so the picture is as high as it is wide. Whoever moves or adds
 * a bar must shift the others to keep the group centered. Each bar is an element of its own and
 * therefore costs a native view, five for this icon, and a test expects exactly five.
 */
const WAVEFORM = [
  bar(2.874, 6.225),
  bar(6.874, 18.255),
  bar(10.875, 10.245),
  bar(14.876, 14.25),
  bar(18.876, 6.225),
]

/**
 * `satisfies` checks each entry without widening the type of the object, so the exact keys remain
 * available for `IconName`. With the annotation `Record<string, IconDescriptor>` instead,
 * `IconName` would be `string` and misspelled names would compile. Most icons join their separate
 * parts in one path with several "M" commands, which saves native views. Circles are written as
 * two arcs for the same reason, instead of as circle elements. A tiny line such as "M12 8h.01" in
 * `info` is a dot: its round caps make it as wide as the stroke. The paths assume the 24-unit view
 * box.
 */
export const TARN_ICONS = {
  add: createOutlineIcon('lucide/plus', 'M5 12h14M12 5v14'),
  appearance: createOutlineIcon(
    'lucide/contrast',
    'M2 12a10 10 0 1 0 20 0a10 10 0 1 0 -20 0ZM12 18a6 6 0 0 0 0-12z',
  ),
  archive: createOutlineIcon(
    'lucide/archive',
    'M3 3h18a1 1 0 0 1 1 1v3a1 1 0 0 1 -1 1h-18a1 1 0 0 1 -1 -1v-3a1 1 0 0 1 1 -1ZM4 8v11a2 2 0 0 0 2 2h12a2 2 0 0 0 2-2V8M10 12h4',
  ),
  automation: createOutlineIcon(
    'lucide/workflow',
    'M5 3h4a2 2 0 0 1 2 2v4a2 2 0 0 1 -2 2h-4a2 2 0 0 1 -2 -2v-4a2 2 0 0 1 2 -2ZM7 11v4a2 2 0 0 0 2 2h4M15 13h4a2 2 0 0 1 2 2v4a2 2 0 0 1 -2 2h-4a2 2 0 0 1 -2 -2v-4a2 2 0 0 1 2 -2Z',
  ),
  back: createOutlineIcon('lucide/chevron-left', 'M15 18l-6-6 6-6'),
  bookOpen: createOutlineIcon(
    'lucide/book-open',
    'M12 5v16M20.001 19A2 2 0 0 0 22 17V5a2 2 0 0 0-1.999-2L16 3.002A5 5 0 0 0 12 5a5 5 0 0 0-4-2H4a2 2 0 0 0-2 2v12a2 2 0 0 0 1.999 2H8a5 5 0 0 1 4 2 5 5 0 0 1 4-2z',
  ),
  bot: createOutlineIcon(
    OWN_SOURCE,
    'M10 9.5h4a6 6 0 0 1 6 6v0a6 6 0 0 1-6 6h-4a6 6 0 0 1-6-6v0a6 6 0 0 1 6-6ZM9.5 14.5v2M14.5 14.5v2M12 9.5V6.5M12 6.5c0-2.6 1.9-4.2 5-4.2 0 2.7-1.9 4.2-5 4.2ZM12 6.5c0-1.9-1.5-3.1-4-3.1 0 2 1.5 3.1 4 3.1Z',
  ),
  brain: createOutlineIcon(
    'lucide/brain',
    'M12 18V5M15 13a4.17 4.17 0 0 1-3-4 4.17 4.17 0 0 1-3 4M17.707 6.294A3 3 0 1 0 12 5a3 3 0 1 0-5.707 1.294M17.996 5.125a4 4 0 0 1 2.526 5.77M18 18a4 4 0 0 0 2-7.465M19.967 17.482a4 4 0 1 1-7.967.517 4 4 0 1 1-7.967-.517M6 18a4 4 0 0 1-2-7.465M6.004 5.125a4 4 0 0 0-2.526 5.77',
  ),
  branch: createOutlineIcon(
    'lucide/git-branch',
    'M15 6a9 9 0 0 0-9 9V3M15 6a3 3 0 1 0 6 0a3 3 0 1 0 -6 0ZM3 18a3 3 0 1 0 6 0a3 3 0 1 0 -6 0Z',
  ),
  calendarCheck: createOutlineIcon(
    'lucide/calendar-check',
    'M8 2v3M16 2v3M5 3h14a2 2 0 0 1 2 2v14a2 2 0 0 1 -2 2h-14a2 2 0 0 1 -2 -2v-14a2 2 0 0 1 2 -2ZM3 9h18M9 15l2 2 4-4',
  ),
  calendarSparkle: createOutlineIcon(
    OWN_SOURCE,
    'M8 2v3M16 2v3M21 10V5a2 2 0 0 0-2-2H5a2 2 0 0 0-2 2v14a2 2 0 0 0 2 2h5.5M3 9h18M17.5 13c.5 2.9 1.6 4 4.5 4.5-2.9.5-4 1.6-4.5 4.5-.5-2.9-1.6-4-4.5-4.5 2.9-.5 4-1.6 4.5-4.5Z',
  ),
  camera: createOutlineIcon(
    'lucide/camera',
    'M13.997 4a2 2 0 0 1 1.76 1.05l.486.9A2 2 0 0 0 18.003 7H20a2 2 0 0 1 2 2v9a2 2 0 0 1-2 2H4a2 2 0 0 1-2-2V9a2 2 0 0 1 2-2h1.997a2 2 0 0 0 1.759-1.048l.489-.904A2 2 0 0 1 10.004 4zM9 13a3 3 0 1 0 6 0a3 3 0 1 0 -6 0Z',
  ),
  caretRight: createFilledIcon(
    OWN_SOURCE,
    'M9 7.7c0-.95 1.1-1.48 1.85-.88l5.3 4.3c.56.45.56 1.31 0 1.76l-5.3 4.3c-.75.6-1.85.07-1.85-.88Z',
  ),
  chat: createOutlineIcon(
    'lucide/message-circle',
    'M2.992 16.342a2 2 0 0 1 .094 1.167l-1.065 3.29a1 1 0 0 0 1.236 1.168l3.413-.998a2 2 0 0 1 1.099.092 10 10 0 1 0-4.777-4.719',
  ),
  check: createOutlineIcon('lucide/check', 'M20 6 9 17l-5-5'),
  chevronDown: createOutlineIcon('lucide/chevron-down', 'M6 9l6 6 6-6'),
  chevronRight: createOutlineIcon('lucide/chevron-right', 'M9 18l6-6-6-6'),
  chevronUpDown: createOutlineIcon('lucide/chevrons-up-down', 'M7 15l5 5 5-5M7 9l5-5 5 5'),
  circle: createOutlineIcon('lucide/circle', 'M2 12a10 10 0 1 0 20 0a10 10 0 1 0 -20 0Z'),
  circleQuestion: createOutlineIcon(
    'lucide/circle-question-mark',
    'M2 12a10 10 0 1 0 20 0a10 10 0 1 0 -20 0ZM9 9.5a3 2.5 0 0 1 6 0c0 2-2 2-3 3.5M12 17h.01',
  ),
  clock: createOutlineIcon('lucide/clock', 'M2 12a10 10 0 1 0 20 0a10 10 0 1 0 -20 0ZM12 6v6l4 2'),
  close: createOutlineIcon('lucide/x', 'M18 6 6 18M6 6l12 12'),
  code: createOutlineIcon('lucide/code', 'M16 18l6-6-6-6M8 6l-6 6 6 6'),
  compose: createFilledIcon(
    OWN_SOURCE,
    'M12 2.25a.75.75 0 0 1 0 1.5H5A1.25 1.25 0 0 0 3.75 5v14A1.25 1.25 0 0 0 5 20.25h14A1.25 1.25 0 0 0 20.25 19v-7a.75.75 0 0 1 1.5 0v7A2.75 2.75 0 0 1 19 21.75H5A2.75 2.75 0 0 1 2.25 19V5A2.75 2.75 0 0 1 5 2.25ZM17.845 2.094A2.87 2.87 0 0 1 21.905 6.155L12.892 15.169A2.75 2.75 0 0 1 11.719 15.864L8.846 16.704A1.25 1.25 0 0 1 7.296 15.154L8.136 12.281A2.75 2.75 0 0 1 8.832 11.108ZM18.905 3.155L9.892 12.17A1.25 1.25 0 0 0 9.576 12.701L8.736 15.264L11.299 14.424A1.25 1.25 0 0 0 11.832 14.109L20.844 5.095A1.37 1.37 0 0 0 18.905 3.155Z',
  ),
  computer: createOutlineIcon(
    'lucide/monitor',
    'M4 3h16a2 2 0 0 1 2 2v10a2 2 0 0 1 -2 2h-16a2 2 0 0 1 -2 -2v-10a2 2 0 0 1 2 -2ZM8 21L16 21M12 17L12 21',
  ),
  computerOff: createOutlineIcon(
    'lucide/monitor-off',
    'M12 17v4M17 17H4a2 2 0 0 1-2-2V5a2 2 0 0 1 1.184-1.826M2 2l20 20M8 21h8M8.656 3H20a2 2 0 0 1 2 2v10a2 2 0 0 1-.293 1.042',
  ),
  computerUse: createOutlineIcon(
    OWN_SOURCE,
    'M22 9V5a2 2 0 0 0-2-2H4a2 2 0 0 0-2 2v10a2 2 0 0 0 2 2h5M7 21h3M12.034 11.681a.498.498 0 0 1 .647-.647l9 3.5a.5.5 0 0 1-.033.943l-3.444 1.068a1 1 0 0 0-.66.66l-1.067 3.443a.5.5 0 0 1-.943.033Z',
  ),
  connectors: createOutlineIcon(
    'lucide/unplug',
    'M19 5l3-3M2 22l3-3M6.3 20.3a2.4 2.4 0 0 0 3.4 0L12 18l-6-6-2.3 2.3a2.4 2.4 0 0 0 0 3.4ZM7.5 13.5 10 11M10.5 16.5 13 14M12 6l6 6 2.3-2.3a2.4 2.4 0 0 0 0-3.4l-2.6-2.6a2.4 2.4 0 0 0-3.4 0Z',
  ),
  copy: createOutlineIcon(
    'lucide/copy',
    'M10 8h10a2 2 0 0 1 2 2v10a2 2 0 0 1 -2 2h-10a2 2 0 0 1 -2 -2v-10a2 2 0 0 1 2 -2ZM4 16c-1.1 0-2-.9-2-2V4c0-1.1.9-2 2-2h10c1.1 0 2 .9 2 2',
  ),
  edit: createOutlineIcon(
    'lucide/pencil',
    'M21.174 6.812a1 1 0 0 0-3.986-3.987L3.842 16.174a2 2 0 0 0-.5.83l-1.321 4.352a.5.5 0 0 0 .623.622l4.353-1.32a2 2 0 0 0 .83-.497zM15 5l4 4',
  ),
  effortDial: createOutlineIcon('lucide/gauge', 'M12 14l4-4M3.34 19a10 10 0 1 1 17.32 0'),
  explorer: createOutlineIcon(
    'lucide/panels-top-left',
    'M5 3h14a2 2 0 0 1 2 2v14a2 2 0 0 1 -2 2h-14a2 2 0 0 1 -2 -2v-14a2 2 0 0 1 2 -2ZM3 9h18M9 21V9',
  ),
  file: createOutlineIcon(
    'lucide/file',
    'M6 22a2 2 0 0 1-2-2V4a2 2 0 0 1 2-2h8a2.4 2.4 0 0 1 1.704.706l3.588 3.588A2.4 2.4 0 0 1 20 8v12a2 2 0 0 1-2 2zM14 2v5a1 1 0 0 0 1 1h5',
  ),
  filter: createOutlineIcon('lucide/list-filter', 'M2 5h20M6 12h12M9 19h6'),
  folder: createOutlineIcon(
    'lucide/folder',
    'M20 20a2 2 0 0 0 2-2V8a2 2 0 0 0-2-2h-7.9a2 2 0 0 1-1.69-.9L9.6 3.9A2 2 0 0 0 7.93 3H4a2 2 0 0 0-2 2v13a2 2 0 0 0 2 2Z',
  ),
  folders: createOutlineIcon(
    'lucide/folders',
    'M20 5a2 2 0 0 1 2 2v7a2 2 0 0 1-2 2H9a2 2 0 0 1-2-2V5a2 2 0 0 1 2-2h2.5a1.5 1.5 0 0 1 1.2.6l.6.8a1.5 1.5 0 0 0 1.2.6zM3 8.268a2 2 0 0 0-1 1.738V19a2 2 0 0 0 2 2h11a2 2 0 0 0 1.732-1',
  ),
  github: createFilledIcon(
    'simple-icons/github',
    'M12 .297c-6.63 0-12 5.373-12 12 0 5.303 3.438 9.8 8.205 11.385.6.113.82-.258.82-.577 0-.285-.01-1.04-.015-2.04-3.338.724-4.042-1.61-4.042-1.61C4.422 18.07 3.633 17.7 3.633 17.7c-1.087-.744.084-.729.084-.729 1.205.084 1.838 1.236 1.838 1.236 1.07 1.835 2.809 1.305 3.495.998.108-.776.417-1.305.76-1.605-2.665-.3-5.466-1.332-5.466-5.93 0-1.31.465-2.38 1.235-3.22-.135-.303-.54-1.523.105-3.176 0 0 1.005-.322 3.3 1.23.96-.267 1.98-.399 3-.405 1.02.006 2.04.138 3 .405 2.28-1.552 3.285-1.23 3.285-1.23.645 1.653.24 2.873.12 3.176.765.84 1.23 1.91 1.23 3.22 0 4.61-2.805 5.625-5.475 5.92.42.36.81 1.096.81 2.22 0 1.606-.015 2.896-.015 3.286 0 .315.21.69.825.57C20.565 22.092 24 17.592 24 12.297c0-6.627-5.373-12-12-12',
  ),
  globe: createOutlineIcon(
    'lucide/globe',
    'M2 12a10 10 0 1 0 20 0a10 10 0 1 0 -20 0ZM12 2a14.5 14.5 0 0 0 0 20 14.5 14.5 0 0 0 0-20M2 12h20',
  ),
  grid: createOutlineIcon(
    'lucide/layout-grid',
    'M4 3h5a1 1 0 0 1 1 1v5a1 1 0 0 1 -1 1h-5a1 1 0 0 1 -1 -1v-5a1 1 0 0 1 1 -1ZM15 3h5a1 1 0 0 1 1 1v5a1 1 0 0 1 -1 1h-5a1 1 0 0 1 -1 -1v-5a1 1 0 0 1 1 -1ZM15 14h5a1 1 0 0 1 1 1v5a1 1 0 0 1 -1 1h-5a1 1 0 0 1 -1 -1v-5a1 1 0 0 1 1 -1ZM4 14h5a1 1 0 0 1 1 1v5a1 1 0 0 1 -1 1h-5a1 1 0 0 1 -1 -1v-5a1 1 0 0 1 1 -1Z',
  ),
  heartBeat: createOutlineIcon(
    'lucide/heart-pulse',
    'M2 9.5a5.5 5.5 0 0 1 9.591-3.676.56.56 0 0 0 .818 0A5.49 5.49 0 0 1 22 9.5c0 2.29-1.5 4-3 5.5l-5.492 5.313a2 2 0 0 1-3 .019L5 15c-1.5-1.5-3-3.2-3-5.5M3.22 13H9.5l.5-1 2 4.5 2-7 1.5 3.5h5.27',
  ),
  home: createOutlineIcon(
    'lucide/house',
    'M15 21v-8a1 1 0 0 0-1-1h-4a1 1 0 0 0-1 1v8M3 10a2 2 0 0 1 .709-1.528l7-6a2 2 0 0 1 2.582 0l7 6A2 2 0 0 1 21 10v9a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2z',
  ),
  image: createOutlineIcon(
    'lucide/image',
    'M5 3h14a2 2 0 0 1 2 2v14a2 2 0 0 1 -2 2h-14a2 2 0 0 1 -2 -2v-14a2 2 0 0 1 2 -2ZM7 9a2 2 0 1 0 4 0a2 2 0 1 0 -4 0ZM21 15l-3.086-3.086a2 2 0 0 0-2.828 0L6 21',
  ),
  images: createOutlineIcon(
    'lucide/images',
    'M22 11l-1.296-1.296a2.4 2.4 0 0 0-3.408 0L11 16M4 8a2 2 0 0 0-2 2v10a2 2 0 0 0 2 2h10a2 2 0 0 0 2-2M12 7a1 1 0 1 0 2 0a1 1 0 1 0 -2 0ZM10 2h10a2 2 0 0 1 2 2v10a2 2 0 0 1 -2 2h-10a2 2 0 0 1 -2 -2v-10a2 2 0 0 1 2 -2Z',
  ),
  inbox: createOutlineIcon(
    'lucide/inbox',
    'M22 12L16 12 14 15 10 15 8 12 2 12M5.45 5.11 2 12v6a2 2 0 0 0 2 2h16a2 2 0 0 0 2-2v-6l-3.45-6.89A2 2 0 0 0 16.76 4H7.24a2 2 0 0 0-1.79 1.11',
  ),
  info: createOutlineIcon('lucide/info', 'M2 12a10 10 0 1 0 20 0a10 10 0 1 0 -20 0ZM12 16v-4M12 8h.01'),
  layers: createOutlineIcon(
    'lucide/layers',
    'M12.83 2.18a2 2 0 0 0-1.66 0L2.6 6.08a1 1 0 0 0 0 1.83l8.58 3.91a2 2 0 0 0 1.66 0l8.58-3.9a1 1 0 0 0 0-1.83zM2 12a1 1 0 0 0 .58.91l8.6 3.91a2 2 0 0 0 1.65 0l8.58-3.9A1 1 0 0 0 22 12M2 17a1 1 0 0 0 .58.91l8.6 3.91a2 2 0 0 0 1.65 0l8.58-3.9A1 1 0 0 0 22 17',
  ),
  list: createOutlineIcon('lucide/list', 'M3 5h.01M3 12h.01M3 19h.01M8 5h13M8 12h13M8 19h13'),
  lock: createOutlineIcon(
    'lucide/lock',
    'M5 11h14a2 2 0 0 1 2 2v7a2 2 0 0 1 -2 2h-14a2 2 0 0 1 -2 -2v-7a2 2 0 0 1 2 -2ZM7 11V7a5 5 0 0 1 10 0v4',
  ),
  mailbox: createOutlineIcon(
    'lucide/mailbox',
    'M22 17a2 2 0 0 1-2 2H4a2 2 0 0 1-2-2V9.5C2 7 4 5 6.5 5H18c2.2 0 4 1.8 4 4zM15 9L18 9 18 11M6.5 5C9 5 11 7 11 9.5V17a2 2 0 0 1-2 2M6 10L7 10',
  ),
  mcp: createFilledIcon(
    'simple-icons/modelcontextprotocol',
    'M13.85 0a4.16 4.16 0 0 0-2.95 1.217L1.456 10.66a.835.835 0 0 0 0 1.18.835.835 0 0 0 1.18 0l9.442-9.442a2.49 2.49 0 0 1 3.541 0 2.49 2.49 0 0 1 0 3.541L8.59 12.97l-.1.1a.835.835 0 0 0 0 1.18.835.835 0 0 0 1.18 0l.1-.098 7.03-7.034a2.49 2.49 0 0 1 3.542 0l.049.05a2.49 2.49 0 0 1 0 3.54l-8.54 8.54a1.96 1.96 0 0 0 0 2.755l1.753 1.753a.835.835 0 0 0 1.18 0 .835.835 0 0 0 0-1.18l-1.753-1.753a.266.266 0 0 1 0-.394l8.54-8.54a4.185 4.185 0 0 0 0-5.9l-.05-.05a4.16 4.16 0 0 0-2.95-1.218c-.2 0-.401.02-.6.048a4.17 4.17 0 0 0-1.17-3.552A4.16 4.16 0 0 0 13.85 0m0 3.333a.84.84 0 0 0-.59.245L6.275 10.56a4.186 4.186 0 0 0 0 5.902 4.186 4.186 0 0 0 5.902 0L19.16 9.48a.835.835 0 0 0 0-1.18.835.835 0 0 0-1.18 0l-6.985 6.984a2.49 2.49 0 0 1-3.54 0 2.49 2.49 0 0 1 0-3.54l6.983-6.985a.835.835 0 0 0 0-1.18.84.84 0 0 0-.59-.245',
  ),
  mention: createOutlineIcon(
    'lucide/at-sign',
    'M8 12a4 4 0 1 0 8 0a4 4 0 1 0 -8 0ZM16 8v5a3 3 0 0 0 6 0v-1a10 10 0 1 0-4 8',
  ),
  menu: createOutlineIcon('lucide/menu', 'M4 5h16M4 12h16M4 19h16'),
  menuTarn: createOutlineIcon(OWN_SOURCE, 'M4 9h16M4 15h10'),
  metrics: createOutlineIcon('lucide/chart-no-axes-column', 'M5 21v-6M12 21V3M19 21V9'),
  mic: createOutlineIcon(
    'lucide/mic',
    'M12 19v3M19 10v2a7 7 0 0 1-14 0v-2M12 2h0a3 3 0 0 1 3 3v7a3 3 0 0 1 -3 3h0a3 3 0 0 1 -3 -3v-7a3 3 0 0 1 3 -3Z',
  ),
  minus: createOutlineIcon('lucide/minus', 'M5 12h14'),
  moon: createOutlineIcon(
    'lucide/moon',
    'M20.985 12.486a9 9 0 1 1-9.473-9.472c.405-.022.617.46.402.803a6 6 0 0 0 8.268 8.268c.344-.215.825-.004.803.401',
  ),
  more: createIconDescriptor(OWN_SOURCE, createFilledPath(DOTS), createStrokedPath(DOTS)),
  note: createOutlineIcon(
    'lucide/file-text',
    'M6 22a2 2 0 0 1-2-2V4a2 2 0 0 1 2-2h8a2.4 2.4 0 0 1 1.704.706l3.588 3.588A2.4 2.4 0 0 1 20 8v12a2 2 0 0 1-2 2zM14 2v5a1 1 0 0 0 1 1h5M10 9H8M16 13H8M16 17H8',
  ),
  notifications: createOutlineIcon(
    'lucide/bell',
    'M10.268 21a2 2 0 0 0 3.464 0M3.262 15.326A1 1 0 0 0 4 17h16a1 1 0 0 0 .74-1.673C19.41 13.956 18 12.499 18 8A6 6 0 0 0 6 8c0 4.499-1.411 5.956-2.738 7.326',
  ),
  palette: createOutlineIcon(
    'lucide/palette',
    'M12 22a1 1 0 0 1 0-20 10 9 0 0 1 10 9 5 5 0 0 1-5 5h-2.25a1.75 1.75 0 0 0-1.4 2.8l.3.4a1.75 1.75 0 0 1-1.4 2.8zM13 6.5a.5 .5 0 1 0 1 0a.5 .5 0 1 0 -1 0ZM17 10.5a.5 .5 0 1 0 1 0a.5 .5 0 1 0 -1 0ZM6 12.5a.5 .5 0 1 0 1 0a.5 .5 0 1 0 -1 0ZM8 7.5a.5 .5 0 1 0 1 0a.5 .5 0 1 0 -1 0Z',
  ),
  pause: createFilledIcon(
    OWN_SOURCE,
    'M8 5.5A1.5 1.5 0 0 1 9.5 7v10a1.5 1.5 0 0 1-3 0V7A1.5 1.5 0 0 1 8 5.5ZM16 5.5A1.5 1.5 0 0 1 17.5 7v10a1.5 1.5 0 0 1-3 0V7A1.5 1.5 0 0 1 16 5.5Z',
  ),
  people: createOutlineIcon(
    'lucide/users',
    'M16 21v-2a4 4 0 0 0-4-4H6a4 4 0 0 0-4 4v2M16 3.128a4 4 0 0 1 0 7.744M22 21v-2a4 4 0 0 0-3-3.87M5 7a4 4 0 1 0 8 0a4 4 0 1 0 -8 0Z',
  ),
  pin: createOutlineIcon(
    'lucide/pin',
    'M12 17v5M9 10.76a2 2 0 0 1-1.11 1.79l-1.78.9A2 2 0 0 0 5 15.24V16a1 1 0 0 0 1 1h12a1 1 0 0 0 1-1v-.76a2 2 0 0 0-1.11-1.79l-1.78-.9A2 2 0 0 1 15 10.76V7a1 1 0 0 1 1-1 2 2 0 0 0 0-4H8a2 2 0 0 0 0 4 1 1 0 0 1 1 1z',
  ),
  pinFilled: createFilledIcon(
    OWN_SOURCE,
    'M8.25 10.76A1.25 1.25 0 0 1 7.556 11.878L5.772 12.781A2.75 2.75 0 0 0 4.25 15.24V16A1.75 1.75 0 0 0 6 17.75h5.25V22a.75.75 0 0 0 1.5 0v-4.25H18A1.75 1.75 0 0 0 19.75 16v-.76a2.75 2.75 0 0 0-1.526-2.462l-1.776-.897a1.25 1.25 0 0 1-.698-1.121V7a.25.25 0 0 1 .25-.25A2.75 2.75 0 0 0 16 1.25H8a2.75 2.75 0 0 0 0 5.5.25.25 0 0 1 .25.25Z',
  ),
  plug: createOutlineIcon(
    'lucide/plug',
    'M12 22v-5M15 8V2M17 8a1 1 0 0 1 1 1v4a4 4 0 0 1-4 4h-4a4 4 0 0 1-4-4V9a1 1 0 0 1 1-1zM9 8V2',
  ),
  preview: createOutlineIcon(
    'lucide/eye',
    'M2.062 12.348a1 1 0 0 1 0-.696 10.75 10.75 0 0 1 19.876 0 1 1 0 0 1 0 .696 10.75 10.75 0 0 1-19.876 0M9 12a3 3 0 1 0 6 0a3 3 0 1 0 -6 0Z',
  ),
  puzzle: createOutlineIcon(
    'lucide/puzzle',
    'M15.39 4.39a1 1 0 0 0 1.68-.474 2.5 2.5 0 1 1 3.014 3.015 1 1 0 0 0-.474 1.68l1.683 1.682a2.414 2.414 0 0 1 0 3.414L19.61 15.39a1 1 0 0 1-1.68-.474 2.5 2.5 0 1 0-3.014 3.015 1 1 0 0 1 .474 1.68l-1.683 1.682a2.414 2.414 0 0 1-3.414 0L8.61 19.61a1 1 0 0 0-1.68.474 2.5 2.5 0 1 1-3.014-3.015 1 1 0 0 0 .474-1.68l-1.683-1.682a2.414 2.414 0 0 1 0-3.414L4.39 8.61a1 1 0 0 1 1.68.474 2.5 2.5 0 1 0 3.014-3.015 1 1 0 0 1-.474-1.68l1.683-1.682a2.414 2.414 0 0 1 3.414 0z',
  ),
  raisedHand: createOutlineIcon(
    'lucide/hand',
    'M18 11V6a2 2 0 0 0-2-2 2 2 0 0 0-2 2M14 10V4a2 2 0 0 0-2-2 2 2 0 0 0-2 2v2M10 10.5V6a2 2 0 0 0-2-2 2 2 0 0 0-2 2v8M18 8a2 2 0 1 1 4 0v6a8 8 0 0 1-8 8h-2c-2.8 0-4.5-.86-5.99-2.34l-3.6-3.6a2 2 0 0 1 2.83-2.82L7 15',
  ),
  refresh: createOutlineIcon(
    'lucide/refresh-cw',
    'M3 12a9 9 0 0 1 9-9 9.75 9.75 0 0 1 6.74 2.74L21 8M21 3v5h-5M21 12a9 9 0 0 1-9 9 9.75 9.75 0 0 1-6.74-2.74L3 16M8 16H3v5',
  ),
  robot: createOutlineIcon(
    'lucide/bot',
    'M12 8V4H8M6 8h12a2 2 0 0 1 2 2v8a2 2 0 0 1 -2 2h-12a2 2 0 0 1 -2 -2v-8a2 2 0 0 1 2 -2ZM2 14h2M20 14h2M15 13v2M9 13v2',
  ),
  screenShare: createOutlineIcon(
    'lucide/screen-share',
    'M13 3H4a2 2 0 0 0-2 2v10a2 2 0 0 0 2 2h16a2 2 0 0 0 2-2v-3M8 21h8M12 17v4M17 8l5-5M17 3h5v5',
  ),
  search: createOutlineIcon('lucide/search', 'M21 21l-4.34-4.34M3 11a8 8 0 1 0 16 0a8 8 0 1 0 -16 0Z'),
  send: createOutlineIcon('lucide/arrow-up', 'M5 12l7-7 7 7M12 19V5'),
  settings: createOutlineIcon(
    'lucide/settings',
    'M9.671 4.136a2.34 2.34 0 0 1 4.659 0 2.34 2.34 0 0 0 3.319 1.915 2.34 2.34 0 0 1 2.33 4.033 2.34 2.34 0 0 0 0 3.831 2.34 2.34 0 0 1-2.33 4.033 2.34 2.34 0 0 0-3.319 1.915 2.34 2.34 0 0 1-4.659 0 2.34 2.34 0 0 0-3.32-1.915 2.34 2.34 0 0 1-2.33-4.033 2.34 2.34 0 0 0 0-3.831A2.34 2.34 0 0 1 6.35 6.051a2.34 2.34 0 0 0 3.319-1.915',
    'M9 12a3 3 0 1 0 6 0a3 3 0 1 0 -6 0Z',
  ),
  share: createOutlineIcon('lucide/share', 'M12 2v13M16 6l-4-4-4 4M4 12v8a2 2 0 0 0 2 2h12a2 2 0 0 0 2-2v-8'),
  shield: createOutlineIcon(
    'lucide/shield',
    'M20 13c0 5-3.5 7.5-7.66 8.95a1 1 0 0 1-.67-.01C7.5 20.5 4 18 4 13V6a1 1 0 0 1 1-1c2 0 4.5-1.2 6.24-2.72a1.17 1.17 0 0 1 1.52 0C14.51 3.81 17 5 19 5a1 1 0 0 1 1 1z',
  ),
  shieldAccess: createOutlineIcon(
    'lucide/shield-keyhole',
    'M12 13v3M20 13c0 5-3.5 7.5-7.66 8.95a1 1 0 0 1-.67-.01C7.5 20.5 4 18 4 13V6a1 1 0 0 1 1-1c2 0 4.5-1.2 6.24-2.72a1.17 1.17 0 0 1 1.52 0C14.51 3.81 17 5 19 5a1 1 0 0 1 1 1zM10 11a2 2 0 1 0 4 0a2 2 0 1 0 -4 0Z',
  ),
  shieldCheck: createOutlineIcon(
    'lucide/shield-check',
    'M20 13c0 5-3.5 7.5-7.66 8.95a1 1 0 0 1-.67-.01C7.5 20.5 4 18 4 13V6a1 1 0 0 1 1-1c2 0 4.5-1.2 6.24-2.72a1.17 1.17 0 0 1 1.52 0C14.51 3.81 17 5 19 5a1 1 0 0 1 1 1zM9 12l2 2 4-4',
  ),
  shieldCode: createOutlineIcon(
    OWN_SOURCE,
    'M20 13c0 5-3.5 7.5-7.66 8.95a1 1 0 0 1-.67-.01C7.5 20.5 4 18 4 13V6a1 1 0 0 1 1-1c2 0 4.5-1.2 6.24-2.72a1.17 1.17 0 0 1 1.52 0C14.51 3.81 17 5 19 5a1 1 0 0 1 1 1zM10 9.5 7.75 12 10 14.5M14 9.5 16.25 12 14 14.5',
  ),
  sidebar: createOutlineIcon(
    'lucide/panel-left',
    'M5 3h14a2 2 0 0 1 2 2v14a2 2 0 0 1 -2 2h-14a2 2 0 0 1 -2 -2v-14a2 2 0 0 1 2 -2ZM9 3v18',
  ),
  skillCube: createOutlineIcon(
    'lucide/box',
    'M21 8a2 2 0 0 0-1-1.73l-7-4a2 2 0 0 0-2 0l-7 4A2 2 0 0 0 3 8v8a2 2 0 0 0 1 1.73l7 4a2 2 0 0 0 2 0l7-4A2 2 0 0 0 21 16ZM3.3 7l8.7 5 8.7-5M12 22V12',
  ),
  sliders: createOutlineIcon(
    'lucide/sliders-horizontal',
    'M10 5H3M12 19H3M14 3v4M16 17v4M21 12h-9M21 19h-5M21 5h-7M8 10v4M8 12H3',
  ),
  slides: createOutlineIcon(
    'lucide/presentation',
    'M2 3h20M21 3v11a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2V3M7 21l5-5 5 5',
  ),
  source: createOutlineIcon('lucide/code-xml', 'M18 16l4-4-4-4M6 8l-4 4 4 4M14.5 4l-5 16'),
  sparkle: createOutlineIcon(
    'lucide/sparkles',
    'M11.017 2.814a1 1 0 0 1 1.966 0l1.051 5.558a2 2 0 0 0 1.594 1.594l5.558 1.051a1 1 0 0 1 0 1.966l-5.558 1.051a2 2 0 0 0-1.594 1.594l-1.051 5.558a1 1 0 0 1-1.966 0l-1.051-5.558a2 2 0 0 0-1.594-1.594l-5.558-1.051a1 1 0 0 1 0-1.966l5.558-1.051a2 2 0 0 0 1.594-1.594zM20 2v4M22 4h-4M2 20a2 2 0 1 0 4 0a2 2 0 1 0 -4 0Z',
  ),
  speak: createOutlineIcon(
    'lucide/speech',
    'M8.8 20v-4.1l1.9.2a2.3 2.3 0 0 0 2.164-2.1V8.3A5.37 5.37 0 0 0 2 8.25c0 2.8.656 3.054 1 4.55a5.8 5.8 0 0 1 .029 2.758L2 20M19.8 17.8a7.5 7.5 0 0 0 .003-10.603M17 15a3.5 3.5 0 0 0-.025-4.975',
  ),
  split: createFilledIcon(
    OWN_SOURCE,
    'M5 2.25h14A2.75 2.75 0 0 1 21.75 5v14A2.75 2.75 0 0 1 19 21.75H5A2.75 2.75 0 0 1 2.25 19V5A2.75 2.75 0 0 1 5 2.25ZM5 3.75A1.25 1.25 0 0 0 3.75 5v14A1.25 1.25 0 0 0 5 20.25h6.25V3.75ZM12.75 3.75v16.5H19A1.25 1.25 0 0 0 20.25 19V5A1.25 1.25 0 0 0 19 3.75Z',
  ),
  star: createOutlineIcon(
    'lucide/star',
    'M11.525 2.295a.53.53 0 0 1 .95 0l2.31 4.679a2.12 2.12 0 0 0 1.595 1.16l5.166.756a.53.53 0 0 1 .294.904l-3.736 3.638a2.12 2.12 0 0 0-.611 1.878l.882 5.14a.53.53 0 0 1-.771.56l-4.618-2.428a2.12 2.12 0 0 0-1.973 0L6.396 21.01a.53.53 0 0 1-.77-.56l.881-5.139a2.12 2.12 0 0 0-.611-1.879L2.16 9.795a.53.53 0 0 1 .294-.906l5.165-.755a2.12 2.12 0 0 0 1.597-1.16z',
  ),
  stop: createFilledIcon(
    OWN_SOURCE,
    'M8.5 5.5h7a3 3 0 0 1 3 3v7a3 3 0 0 1-3 3h-7a3 3 0 0 1-3-3v-7a3 3 0 0 1 3-3Z',
  ),
  sun: createOutlineIcon(
    'lucide/sun',
    'M8 12a4 4 0 1 0 8 0a4 4 0 1 0 -8 0ZM12 2v2M12 20v2M4.93 4.93l1.41 1.41M17.66 17.66l1.41 1.41M2 12h2M20 12h2M6.34 17.66l-1.41 1.41M19.07 4.93l-1.41 1.41',
  ),
  sunrise: createOutlineIcon(
    'lucide/sunrise',
    'M12 3v6M16 17a4 4 0 0 0-8 0M19.07 9.93l-1.41 1.41M2 17h2M20 17h2M22 21H2M4.93 9.93l1.41 1.41M9 6l3-3 3 3',
  ),
  table: createOutlineIcon(
    'lucide/table',
    'M12 3v18M5 3h14a2 2 0 0 1 2 2v14a2 2 0 0 1 -2 2h-14a2 2 0 0 1 -2 -2v-14a2 2 0 0 1 2 -2ZM3 9h18M3 15h18',
  ),
  tabs: createIconDescriptor(
    OWN_SOURCE,
    createFilledPath(WINDOW),
    createStrokedPath('M3 9h18', { strokeLinecap: 'square' }),
  ),
  tag: createOutlineIcon(
    'lucide/tag',
    'M12.586 2.586A2 2 0 0 0 11.172 2H4a2 2 0 0 0-2 2v7.172a2 2 0 0 0 .586 1.414l8.704 8.704a2.426 2.426 0 0 0 3.42 0l6.58-6.58a2.426 2.426 0 0 0 0-3.42zM7 7.5a.5 .5 0 1 0 1 0a.5 .5 0 1 0 -1 0Z',
  ),
  tasks: createOutlineIcon('lucide/list-checks', 'M13 5h8M13 12h8M13 19h8M3 17l2 2 4-4M3 7l2 2 4-4'),
  terminal: createOutlineIcon(
    'lucide/square-terminal',
    'M7 11l2-2-2-2M11 13h4M5 3h14a2 2 0 0 1 2 2v14a2 2 0 0 1 -2 2h-14a2 2 0 0 1 -2 -2v-14a2 2 0 0 1 2 -2Z',
  ),
  trash: createOutlineIcon(
    'lucide/trash',
    'M10 11v6M14 11v6M19 6v14a2 2 0 0 1-2 2H7a2 2 0 0 1-2-2V6M3 6h18M8 6V4a2 2 0 0 1 2-2h4a2 2 0 0 1 2 2v2',
  ),
  unpin: createOutlineIcon(
    'lucide/pin-off',
    'M12 17v5M15 9.34V7a1 1 0 0 1 1-1 2 2 0 0 0 0-4H7.89M2 2l20 20M9 9v1.76a2 2 0 0 1-1.11 1.79l-1.78.9A2 2 0 0 0 5 15.24V16a1 1 0 0 0 1 1h11',
  ),
  video: createOutlineIcon(
    'lucide/video',
    'M16 13l5.223 3.482a.5.5 0 0 0 .777-.416V7.87a.5.5 0 0 0-.752-.432L16 10.5M4 6h10a2 2 0 0 1 2 2v8a2 2 0 0 1 -2 2h-10a2 2 0 0 1 -2 -2v-8a2 2 0 0 1 2 -2Z',
  ),
  waveform: { ...createIconDescriptor(OWN_SOURCE, ...WAVEFORM), opticalScale: 1 },
  wrap: createOutlineIcon('lucide/text-wrap', 'M16 16l-3 3 3 3M3 12h14.5a1 1 0 0 1 0 7H13M3 19h6M3 5h18'),
  wrench: createOutlineIcon(
    'lucide/wrench',
    'M14.7 6.3a1 1 0 0 0 0 1.4l1.6 1.6a1 1 0 0 0 1.4 0l3.106-3.105c.32-.322.863-.22.983.218a6 6 0 0 1-8.259 7.057l-7.91 7.91a1 1 0 0 1-2.999-3l7.91-7.91a6 6 0 0 1 7.057-8.259c.438.12.54.662.219.984z',
  ),
  zap: createOutlineIcon(
    'lucide/zap',
    'M15.914 4a1.5 1.5 0 0 0-2.474-1.561l-9 9A1.5 1.5 0 0 0 5.5 14h4.002a.5.5 0 0 1 .471.666L8.086 20a1.5 1.5 0 0 0 2.475 1.56l9-9A1.5 1.5 0 0 0 18.5 10h-3.997a.5.5 0 0 1-.472-.667z',
  ),
} as const satisfies Record<string, IconDescriptor>

/**
 * The union of the keys above, so a new entry extends it without further changes. `Icon` checks
 * names written in the code against it: "search" compiles, while "Search" is rejected because
 * names are case-sensitive. After an icon is renamed or removed, the compiler therefore reports
 * the literal names that no longer match. It can't do this for names that are only known as
 * `string`, such as those of tool steps. They are looked up when the icon is rendered, and an
 * unknown one renders nothing, so check where such names come from before changing a key.
 */
export type IconName = keyof typeof TARN_ICONS
