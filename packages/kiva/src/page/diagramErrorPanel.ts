// Shows the error of a diagram: on top of the last valid drawing, or in place of a drawing.

const STRIP_STYLE =
  'position:relative;height:1.3em;margin-top:-1.3em;line-height:1.3;font-size:0.8em;color:var(--kiva-error,#e45756);white-space:nowrap;overflow:hidden;text-overflow:ellipsis;'
const FULL_STYLE =
  'margin:0;font-size:0.8em;font-family:var(--kiva-font-mono,monospace);color:var(--kiva-error,#e45756);white-space:pre-wrap;'

export class DiagramErrorPanel {
  private readonly element: HTMLElement
  private panel: HTMLElement | null = null

  constructor(element: HTMLElement) {
    this.element = element
  }

  /** Removes the panel if `error` is undefined. */
  setError(error: unknown, hasDiagram: boolean): void {
    const { element } = this
    const diagram = element.firstElementChild as HTMLElement | SVGElement | null
    if (hasDiagram && diagram && diagram !== this.panel)
      diagram.style.opacity = error === undefined ? '' : '0.4'
    if (error === undefined) {
      this.panel?.remove()
      this.panel = null
      return
    }
    this.panel ??= element.ownerDocument.createElement('div')
    this.panel.className = 'kiva kiva-error'
    const message = error instanceof Error ? error.message : String(error)
    if (!hasDiagram) {
      this.panel.textContent = message
      this.panel.removeAttribute('title')
      this.panel.setAttribute('style', FULL_STYLE)
      element.replaceChildren(this.panel)
      return
    }
    // The lines between the first and the last one quote the diagram's text.
    const lines = message.split('\n').filter(line => line.trim())
    this.panel.textContent = lines.length > 1 ? `${lines[0]} ${lines.at(-1)}` : (lines[0] ?? '')
    this.panel.title = message
    this.panel.setAttribute('style', STRIP_STYLE)
    if (this.panel.parentElement !== element) element.append(this.panel)
  }
}
