// What windows and pages of the demo computer are made of.
import { type Box, fill, type Lettering, outline, type Pen, widthOf, write } from './canvas.ts'
import type { Held, Widget } from './panel.ts'

/**
 * Builds the labels, switches, buttons, links, sliders and text fields of a panel as plain objects
 * with an area and handlers. Where a value can change, drawing asks a getter for it, and a click
 * or drag reports back through a callback, so the next draw shows the new state. Only the text
 * field holds state: its text on the returned object, its cursor and selection in variables that
 * its handlers share.
 */
const ACCENT = '#1d6fb8'
const LINE = '#c9d2da'

export function words(text: string | (() => string), x: number, y: number, look: Lettering = {}): Widget {
  return {
    ...{ x, y, width: 600, height: (look.size ?? 17) + 10 },
    draw: pen =>
      write(pen, typeof text === 'string' ? text : text(), x, y + ((look.size ?? 17) + 10) / 2, look),
  }
}

export function toggle(label: string, x: number, y: number, isOn: () => boolean, flip: () => void): Widget {
  const width = 420
  return {
    ...{ x, y, width, height: 44 },
    draw(pen) {
      write(pen, label, x, y + 22)
      const track = { x: x + width - 56, y: y + 8, width: 52, height: 28 }
      fill(pen, track, isOn() ? '#2c9a5b' : '#b7c1ca', 14)
      // The knob is 24 wide in a track of 52, so the offsets 2 and 26 leave a gap of 2 at either
      // end.
      fill(pen, { x: track.x + (isOn() ? 26 : 2), y: track.y + 2, width: 24, height: 24 }, '#ffffff', 12)
    },
    click: flip,
  }
}

export function button(label: string, box: Box, click: () => void, colour = ACCENT): Widget {
  return {
    ...box,
    draw(pen) {
      fill(pen, box, colour, 8)
      const width = widthOf(pen, label, 17)
      write(pen, label, box.x + (box.width - width) / 2, box.y + box.height / 2, { colour: '#ffffff' })
    },
    click,
  }
}

export function link(label: string, x: number, y: number, click: () => void): Widget {
  // There is no pen yet to measure the label, so the area is estimated: 5 letters give a width of
  // 65.
  return {
    ...{ x, y, width: 20 + label.length * 9, height: 32 },
    draw(pen) {
      write(pen, label, x, y + 16, { colour: ACCENT })
      fill(pen, { x, y: y + 26, width: widthOf(pen, label), height: 1.5 }, ACCENT)
    },
    click,
  }
}

export function slider(
  label: string,
  x: number,
  y: number,
  value: () => number,
  set: (value: number) => void,
): Widget {
  const track = { x: x + 180, width: 232 }
  return {
    ...{ x, y, width: 420, height: 44 },
    draw(pen) {
      write(pen, label, x, y + 22)
      fill(pen, { ...track, y: y + 19, height: 6 }, LINE, 3)
      fill(pen, { ...track, y: y + 19, height: 6, width: track.width * value() }, ACCENT, 3)
      fill(pen, { x: track.x + track.width * value() - 12, y: y + 10, width: 24, height: 24 }, ACCENT, 12)
    },
    // With x = 28 the track runs from 208 to 440, so a pointer at 324 sets 0.5. Beyond either end
    // the value stays at 0 or 1.
    drag: at => set(Math.min(1, Math.max(0, (at.x - track.x) / track.width))),
  }
}

export interface Field extends Widget {
  text: string
}

interface FieldOptions {
  hint?: string
  /** The computer's clipboard, which Ctrl+C and Ctrl+V use. */
  clipboard?: { text: string }
  /** Enter breaks the line when left out. */
  onEnter?: (text: string) => void
}

/** A text field with a cursor, for any script that its font has. */
export function field(box: Box, { hint = '', clipboard, onEnter }: FieldOptions = {}): Field {
  let cursor = 0
  let isAllChosen = false
  // Inserts at the cursor, or replaces everything when all is chosen, so an empty list then clears
  // the field. In "abcd" with the cursor at 2, "x" gives "abxcd" and cursor 3. Counting code
  // points keeps surrogate pairs whole.
  const place = (characters: string[]) => {
    const all = [...made.text]
    const before = isAllChosen ? [] : all.slice(0, cursor)
    made.text = [...before, ...characters, ...(isAllChosen ? [] : all.slice(cursor))].join('')
    cursor = before.length + characters.length
    isAllChosen = false
  }
  const made: Field = {
    ...box,
    text: '',
    draw(pen, isFocused) {
      fill(pen, box, '#ffffff', 8)
      outline(pen, box, isFocused ? ACCENT : LINE, 8, isFocused ? 2.5 : 1.5)
      const lines = wrapped(pen, made.text, box.width - 28)
      if (!made.text) write(pen, hint, box.x + 14, box.y + 22, { colour: '#8a97a3' })
      // Rows before the cursor subtract their length until the column is left. In "ab", a line
      // break and "cd", cursor 3 uses up the 3 characters of the first row and stands at the start
      // of the second.
      let left = cursor
      for (const [row, line] of lines.entries()) {
        const y = box.y + 22 + row * 26
        const length = [...line].length
        if (isAllChosen) {
          fill(pen, { x: box.x + 14, y: y - 12, width: widthOf(pen, line), height: 24 }, '#b9d8f4')
        }
        write(pen, line.replace('\n', ''), box.x + 14, y)
        // At the end of a full row the cursor moves to the start of the next; only the last row
        // takes it behind its final character.
        const isHere = left >= 0 && (left < length || row === lines.length - 1)
        if (isFocused && isHere) {
          const before = widthOf(pen, [...line].slice(0, left).join('').replace('\n', ''))
          fill(pen, { x: box.x + 14 + before, y: y - 11, width: 2, height: 22 }, ACCENT)
          left = -1
        } else left -= length
      }
    },
    click(clicks) {
      cursor = [...made.text].length
      isAllChosen = clicks > 1 && made.text !== ''
    },
    type: text => place([...text]),
    press(key, held: Held) {
      const length = [...made.text].length
      if (held.ctrl || held.meta) {
        if (key === 'a') isAllChosen = length > 0
        // Copying must come before the removal below, which empties the text and ends the
        // selection.
        if ((key === 'c' || key === 'x') && clipboard && isAllChosen) clipboard.text = made.text
        if (key === 'x' && isAllChosen) place([])
        if (key === 'v' && clipboard) place([...clipboard.text])
      } else if (key === 'backspace') {
        if (!isAllChosen && cursor > 0) {
          made.text = [...made.text].toSpliced(--cursor, 1).join('')
        } else if (isAllChosen) place([])
      } else if (key === 'enter') {
        if (onEnter) onEnter(made.text)
        else place(['\n'])
      } else if (key === 'arrowleft') cursor = Math.max(0, cursor - 1)
      else if (key === 'arrowright') cursor = Math.min(length, cursor + 1)
      else if (key === 'space') place([' '])
      else if ([...key].length === 1) place([held.shift ? key.toUpperCase() : key])
    },
  }
  return made
}

function wrapped(pen: Pen, text: string, width: number): string[] {
  const lines = ['']
  for (const character of text) {
    const line = lines.at(-1)!
    // A line break stays at the end of its row, so the joined rows equal the text and the cursor
    // can be counted through them. An empty row accepts even a character that is too wide.
    if (line.endsWith('\n') || (line && widthOf(pen, line + character) > width)) lines.push(character)
    else lines[lines.length - 1] = line + character
  }
  if (text.endsWith('\n')) lines.push('')
  return lines
}
