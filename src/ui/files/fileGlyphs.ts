// The outline icons of file types. Those marked "lucide" come from the free set of that name (see
// ../icons/LICENSES.md). The others are our own drawings in the same style.
import {
  createFilledPath,
  createIconDescriptor,
  createOutlineIcon,
  type IconDescriptor,
} from '../icons/iconDescriptor'

/**
 * The outline of a sheet with a cut upper right corner, from x 4 to 20 and from y 2 to 22. The top
 * edge ends at (14, 2), and the right edge begins at (20, 8). `FOLD` depends on these two points.
 */
const PAGE =
  'M6 22a2 2 0 0 1-2-2V4a2 2 0 0 1 2-2h8a2.4 2.4 0 0 1 1.704.706l3.588 3.588A2.4 2.4 0 0 1 20 8v12a2 2 0 0 1-2 2Z'
/**
 * The turned-down corner of the sheet. It runs from (14, 2) down to (14, 7), around to (15, 8) and
 * on to (20, 8), so both ends meet the outline of `PAGE`. An icon with its own outline, such as
 * "file-pdf", has to keep these points too.
 */
const FOLD = 'M14 2v5a1 1 0 0 0 1 1h5'

/**
 * Returns a filled dot of radius 1 around (x, y), made of two half circles. For example, `day(8,
 * 13)` starts at (7, 13), goes to (9, 13) and back.
 */
const day = (x: number, y: number) => createFilledPath(`M${x - 1} ${y}a1 1 0 1 0 2 0a1 1 0 1 0-2 0Z`)
/**
 * Only the frame, the two rings and the line below the header. It is a separate constant because
 * "calendar-days" reuses its source and elements and adds filled dots, which an outline alone
 * doesn't contain. The dots lie below the line at y 9: three at y 13 and two at y 17.
 */
const CALENDAR = createOutlineIcon(
  'lucide/calendar-days',
  'M8 2v3M16 2v3M5 3h14a2 2 0 0 1 2 2v14a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2V5a2 2 0 0 1 2-2Z',
  'M3 9h18',
)

/**
 * The keys are the icon names that `getFileIconName` and `FOLDER_ICON_NAMES` supply, not file
 * types: "README.md" has the type "markdown" but is drawn with "file-text". The type allows any
 * string as a key, so a renamed or forgotten icon shows up in the test that compares these keys
 * with `FILE_ICON_GLYPH_NAMES`. An icon that no type uses fails that test as well.
 */
export const FILE_ICON_GLYPHS: Readonly<Record<string, IconDescriptor>> = {
  audio: createOutlineIcon(
    'own/audio',
    'M9 18V6.2a1 1 0 0 1 .8-.98l10-2a1 1 0 0 1 1.2.98V16M9 18a3 3 0 1 1-6 0a3 3 0 1 1 6 0ZM21 16a3 3 0 1 1-6 0a3 3 0 1 1 6 0Z',
  ),
  'calendar-days': createIconDescriptor(
    CALENDAR.source,
    ...CALENDAR.elements,
    day(8, 13),
    day(12, 13),
    day(16, 13),
    day(8, 17),
    day(12, 17),
  ),
  'code-brackets': createOutlineIcon('lucide/code-xml', 'M18 16l4-4-4-4M6 8l-4 4 4 4M14.5 4l-5 16'),
  console: createOutlineIcon(
    'lucide/square-terminal',
    'M7 11l2-2-2-2M11 13h4M5 3h14a2 2 0 0 1 2 2v14a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2V5a2 2 0 0 1 2-2Z',
  ),
  'file-chart': createOutlineIcon(
    'lucide/file-chart-column',
    PAGE,
    FOLD,
    'M8 18v-1',
    'M12 18v-6',
    'M16 18v-3',
  ),
  'file-pdf': createOutlineIcon(
    'own/file-pdf',
    'M4 12V4a2 2 0 0 1 2-2h8a2.4 2.4 0 0 1 1.704.706l3.588 3.588A2.4 2.4 0 0 1 20 8v4',
    FOLD,
    'M3.5 21.5v-6h1.8a1.9 1.9 0 0 1 0 3.8H3.5',
    'M10 15.5h1.2a3 3 0 0 1 0 6H10Z',
    'M20.5 15.5h-3.3v6M17.2 18.7h2.7',
  ),
  'file-text': createOutlineIcon('lucide/file-text', PAGE, FOLD, 'M8 13h8', 'M8 17h8'),
  'file-zip': createOutlineIcon(
    'lucide/file-archive',
    'M13.659 22H18a2 2 0 0 0 2-2V8a2.4 2.4 0 0 0-.706-1.706l-3.588-3.588A2.4 2.4 0 0 0 14 2H6a2 2 0 0 0-2 2v11.5M14 2v5a1 1 0 0 0 1 1h5M8 12v-1M8 18v-2M8 7V6M6 20a2 2 0 1 0 4 0a2 2 0 1 0-4 0Z',
  ),
  'folder-2': createOutlineIcon(
    'own/folder-2',
    'M20 20a2 2 0 0 0 2-2V8a2 2 0 0 0-2-2h-7.9a2 2 0 0 1-1.69-.9L9.6 3.9A2 2 0 0 0 7.93 3H4a2 2 0 0 0-2 2v13a2 2 0 0 0 2 2Z',
    'M2 10h20',
  ),
  'folder-open': createOutlineIcon(
    'lucide/folder-open',
    'M6 14l1.5-2.9A2 2 0 0 1 9.24 10H20a2 2 0 0 1 1.94 2.5l-1.54 6a2 2 0 0 1-1.95 1.5H4',
    'M4 20a2 2 0 0 1-2-2V5a2 2 0 0 1 2-2h3.9a2 2 0 0 1 1.69.9l.81 1.2a2 2 0 0 0 1.67.9H18a2 2 0 0 1 2 2v2',
  ),
  'image-alt-text': createOutlineIcon(
    'lucide/image',
    'M5 3h14a2 2 0 0 1 2 2v14a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2V5a2 2 0 0 1 2-2ZM7 9a2 2 0 1 0 4 0a2 2 0 1 0-4 0ZM21 15l-3.086-3.086a2 2 0 0 0-2.828 0L6 21',
  ),
  lock: createOutlineIcon(
    'own/lock',
    'M6 10.5h12a2 2 0 0 1 2 2V20a2 2 0 0 1-2 2H6a2 2 0 0 1-2-2v-7.5a2 2 0 0 1 2-2Z',
    'M7.5 10.5V7a4.5 4.5 0 0 1 9 0v3.5',
    'M12 15v2.5',
  ),
  'page-text': createOutlineIcon(
    'own/page-text',
    'M7 2h10a2 2 0 0 1 2 2v16a2 2 0 0 1-2 2H7a2 2 0 0 1-2-2V4a2 2 0 0 1 2-2Z',
    'M9 7h6',
    'M9 11h6',
    'M9 15h3',
  ),
  'settings-gear-1': createOutlineIcon(
    'lucide/settings',
    'M9.671 4.136a2.34 2.34 0 0 1 4.659 0 2.34 2.34 0 0 0 3.319 1.915 2.34 2.34 0 0 1 2.33 4.033 2.34 2.34 0 0 0 0 3.831 2.34 2.34 0 0 1-2.33 4.033 2.34 2.34 0 0 0-3.319 1.915 2.34 2.34 0 0 1-4.659 0 2.34 2.34 0 0 0-3.32-1.915 2.34 2.34 0 0 1-2.33-4.033 2.34 2.34 0 0 0 0-3.831A2.34 2.34 0 0 1 6.35 6.051a2.34 2.34 0 0 0 3.319-1.915',
    'M9 12a3 3 0 1 0 6 0a3 3 0 1 0-6 0Z',
  ),
  video: createOutlineIcon(
    'lucide/video',
    'M16 13l5.223 3.482a.5.5 0 0 0 .777-.416V7.87a.5.5 0 0 0-.752-.432L16 10.5',
    'M4 6h10a2 2 0 0 1 2 2v8a2 2 0 0 1-2 2H4a2 2 0 0 1-2-2V8a2 2 0 0 1 2-2Z',
  ),
}
