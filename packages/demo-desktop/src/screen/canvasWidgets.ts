// The widgets in the windows and web pages of the demo computer.
import {
  type CanvasContext,
  type CanvasTextStyle,
  drawText,
  fillRect,
  measureTextWidth,
  type Rect,
  strokeRect,
} from './canvas.ts'
import type { CanvasWidget, ModifierKeys } from './scrollableWidgetPanel.ts'

const ACCENT = '#1d6fb8'
const BORDER = '#c9d2da'

/**
 * A function as `text` is called at each drawing, so the label follows changing state without
 * being created anew.
 */
export function createTextLabel(
  text: string | (() => string),
  x: number,
  y: number,
  style: CanvasTextStyle = {},
): CanvasWidget {
  // The box has a fixed width, whatever the text needs. Its height is the font size plus 10, so 27
  // by default, and the text is centered in it.
  return {
    ...{ x, y, width: 600, height: (style.size ?? 17) + 10 },
    draw: pen =>
      drawText(pen, typeof text === 'string' ? text : text(), x, y + ((style.size ?? 17) + 10) / 2, style),
  }
}

/**
 * Keeps no state of its own: `isOn` is asked at each drawing, and a click anywhere in the 420 × 44
 * box, label included, calls `onToggle`.
 */
export function createToggleSwitch(
  label: string,
  x: number,
  y: number,
  isOn: () => boolean,
  onToggle: () => void,
): CanvasWidget {
  const width = 420
  return {
    ...{ x, y, width, height: 44 },
    draw(pen) {
      drawText(pen, label, x, y + 22)
      const track = { x: x + width - 56, y: y + 8, width: 52, height: 28 }
      fillRect(pen, track, isOn() ? '#2c9a5b' : '#b7c1ca', 14)
      // The knob is 24 wide in a track of 52, so offsets of 2 and 26 leave the same margin of 2 on
      // either side.
      fillRect(pen, { x: track.x + (isOn() ? 26 : 2), y: track.y + 2, width: 24, height: 24 }, '#ffffff', 12)
    },
    click: onToggle,
  }
}

export function createTextButton(label: string, box: Rect, click: () => void, color = ACCENT): CanvasWidget {
  return {
    ...box,
    draw(pen) {
      fillRect(pen, box, color, 8)
      // Has to be measured in the size and weight that `drawText` uses by default, 17 and 400, or
      // the label would be off center.
      const width = measureTextWidth(pen, label, 17)
      drawText(pen, label, box.x + (box.width - width) / 2, box.y + box.height / 2, { color: '#ffffff' })
    },
    click,
  }
}

export function createTextLink(label: string, x: number, y: number, click: () => void): CanvasWidget {
  // No pen exists yet to measure the label, so the clickable width is estimated at 9 per character
  // plus 20: five characters give 65. The underline below is measured when drawn, so the two can
  // differ.
  return {
    ...{ x, y, width: 20 + label.length * 9, height: 32 },
    draw(pen) {
      drawText(pen, label, x, y + 16, { color: ACCENT })
      fillRect(pen, { x, y: y + 26, width: measureTextWidth(pen, label), height: 1.5 }, ACCENT)
    },
    click,
  }
}

/**
 * `value` has to return a number from 0 to 1, because drawing multiplies it by the track's width
 * without limiting it. Only dragging is limited.
 */
export function createSlider(
  label: string,
  x: number,
  y: number,
  value: () => number,
  setValue: (value: number) => void,
): CanvasWidget {
  // Shared by `draw` and `drag`, so that the knob stays under the pointer.
  const track = { x: x + 180, width: 232 }
  return {
    ...{ x, y, width: 420, height: 44 },
    draw(pen) {
      drawText(pen, label, x, y + 22)
      fillRect(pen, { ...track, y: y + 19, height: 6 }, BORDER, 3)
      fillRect(pen, { ...track, y: y + 19, height: 6, width: track.width * value() }, ACCENT, 3)
      fillRect(pen, { x: track.x + track.width * value() - 12, y: y + 10, width: 24, height: 24 }, ACCENT, 12)
    },
    // With `x` 40, the track runs from 220 to 452, so dragging to 278 sets 58 / 232 = 0.25.
    // Positions beyond the ends give 0 or 1.
    drag: at => setValue(Math.min(1, Math.max(0, (at.x - track.x) / track.width))),
  }
}

export interface TextField extends CanvasWidget {
  /**
   * Assigning this from outside doesn't move the cursor, which `createTextField` keeps to itself.
   */
  text: string
}

interface TextFieldOptions {
  hint?: string
  /** The computer's clipboard, which Ctrl+C and Ctrl+V use. */
  clipboard?: { text: string }
  /** Called when the user presses Enter. Without this callback, Enter inserts a line break. */
  onEnter?: (text: string) => void
}

/** A text field with a cursor. Text can be selected only completely, with a double click or Ctrl+A. */
export function createTextField(
  box: Rect,
  { hint = '', clipboard, onEnter }: TextFieldOptions = {},
): TextField {
  // Counts code points, not UTF-16 units, which is why the text is spread into an array before it
  // is cut. An emoji made of one surrogate pair is thus one step and can't be split.
  let cursor = 0
  let isAllSelected = false
  // Typing, pasting and line breaks all end here. In `abcd` with the cursor at 2, inserting `X`
  // gives `abXcd` and the cursor 3; if everything is selected, it gives `X` and the cursor 1. An
  // empty list deletes the selection.
  const insert = (characters: string[]) => {
    const all = [...widget.text]
    const before = isAllSelected ? [] : all.slice(0, cursor)
    widget.text = [...before, ...characters, ...(isAllSelected ? [] : all.slice(cursor))].join('')
    cursor = before.length + characters.length
    isAllSelected = false
  }
  const widget: TextField = {
    ...box,
    text: '',
    draw(pen, isFocused) {
      fillRect(pen, box, '#ffffff', 8)
      strokeRect(pen, box, isFocused ? ACCENT : BORDER, 8, isFocused ? 2.5 : 1.5)
      // Wrapped again at each drawing, since measuring needs the pen. The 28 are the margins of 14
      // on both sides.
      const lines = wrapText(pen, widget.text, box.width - 28)
      if (!widget.text) drawText(pen, hint, box.x + 14, box.y + 22, { color: '#8a97a3' })
      // If the text is too long for the field, show its end, where the user usually writes.
      const hiddenRows = Math.max(0, lines.length - 1 - Math.floor((box.height - 31) / 26))
      // The cursor's position relative to the current line. Each line passed subtracts its length,
      // hidden ones included, which works only because `wrapText` keeps every character.
      let cursorInLine = cursor
      for (const [row, line] of lines.entries()) {
        // The first visible row is at 22, and others follow every 26. A box 110 high has room for
        // four rows, so of six lines two are hidden and the third is drawn at the top.
        const y = box.y + 22 + (row - hiddenRows) * 26
        const length = [...line].length
        if (row < hiddenRows) {
          cursorInLine -= length
          continue
        }
        if (isAllSelected) {
          fillRect(
            pen,
            { x: box.x + 14, y: y - 12, width: measureTextWidth(pen, line), height: 24 },
            '#b9d8f4',
          )
        }
        drawText(pen, line.replace('\n', ''), box.x + 14, y)
        // At a border between two lines, the cursor belongs to the start of the next one. For the
        // lines `ab\n` and `cd`, position 3 isn't below the first length of 3, so it becomes 0 in
        // the second line. Only the last line can have the cursor behind its last character.
        const hasCursor = cursorInLine >= 0 && (cursorInLine < length || row === lines.length - 1)
        if (isFocused && hasCursor) {
          const before = measureTextWidth(pen, [...line].slice(0, cursorInLine).join('').replace('\n', ''))
          fillRect(pen, { x: box.x + 14 + before, y: y - 11, width: 2, height: 22 }, ACCENT)
          // Negative from now on, so that no later row draws a second cursor.
          cursorInLine = -1
        } else cursorInLine -= length
      }
    },
    click(clicks) {
      cursor = [...widget.text].length
      isAllSelected = clicks > 1 && widget.text !== ''
    },
    type: text => insert([...text]),
    pressKey(key, modifiers: ModifierKeys) {
      const length = [...widget.text].length
      if (modifiers.ctrl || modifiers.meta) {
        if (key === 'a') isAllSelected = length > 0
        // Copying has to come before the deletion in the next line, which clears the text and the
        // selection.
        if ((key === 'c' || key === 'x') && clipboard && isAllSelected) clipboard.text = widget.text
        if (key === 'x' && isAllSelected) insert([])
        if (key === 'v' && clipboard) insert([...clipboard.text])
      } else if (key === 'backspace') {
        if (!isAllSelected && cursor > 0) {
          // Removes the character before the cursor and steps back in one go: `abc` with the
          // cursor at 2 becomes `ac` with the cursor at 1.
          widget.text = [...widget.text].toSpliced(--cursor, 1).join('')
        } else if (isAllSelected) insert([])
      } else if (key === 'enter') {
        if (onEnter) onEnter(widget.text)
        else insert(['\n'])
      } else if (key === 'arrowleft' || key === 'arrowright') {
        // With everything selected, a step as long as the text always reaches the start or the
        // end, wherever the cursor was.
        const distance = isAllSelected ? length : 1
        cursor = key === 'arrowleft' ? Math.max(0, cursor - distance) : Math.min(length, cursor + distance)
        isAllSelected = false
      } else if (key === 'space') insert([' '])
      else if ([...key].length === 1) insert([modifiers.shift ? key.toUpperCase() : key])
    },
  }
  return widget
}

/** Splits a text into lines. Line breaks stay at the ends of their lines, so that all characters can be counted. */
function wrapText(pen: CanvasContext, text: string, width: number): string[] {
  // Starts with one empty line, so there is always a last line to extend, and an empty field still
  // has a row for its cursor.
  const lines = ['']
  for (const character of text) {
    const line = lines.at(-1)!
    // Breaks between characters, not words. The check for a non-empty `line` gives a character
    // that is wider than the field a row to itself, without an empty row before it.
    if (line.endsWith('\n') || (line && measureTextWidth(pen, line + character) > width))
      lines.push(character)
    else lines[lines.length - 1] = line + character
  }
  // `a\n` becomes `a\n` and an empty line, where the cursor stands after Enter.
  if (text.endsWith('\n')) lines.push('')
  return lines
}
