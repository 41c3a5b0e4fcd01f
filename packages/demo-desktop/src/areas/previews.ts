// Pages that a phone's web view shows of a file: an HTML file with what lies beside it, a PDF in a viewer, and
// documents that are read here and drawn on the phone.
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import path from 'node:path'
import { guardedPage, headersOfOthers, LIBRARIES } from '@tarn/shared/pagesOfOthers'
import { readApart } from '../documents/readApart.ts'
import { mimeTypeOf } from '../machine/mimeTypes.ts'
import { pageText } from '../machine/pageText.ts'
import type { Area, HttpAnswer } from '../service/area.ts'
import type { OpenFiles } from '../workspace/openFiles.ts'
import type { Workspace } from '../workspace/workspace.ts'

const HTML = '/api/local-html/'
const PDF = '/api/local-pdf-viewer/'
const PDF_LIBRARY = '/api/local-pdf-library/'

const FROM = `'self' ${LIBRARIES.join(' ')}`
/** A page of a project may use what lies beside it and public libraries, and tell nobody. */
const PAGE_POLICY =
  `default-src 'none'; script-src ${FROM} 'unsafe-inline' 'unsafe-eval' blob:; style-src ${FROM} 'unsafe-inline'; ` +
  `font-src ${FROM} data:; ` +
  "img-src 'self' data: blob:; media-src 'self' data: blob:; worker-src blob:; form-action 'none'"

export function previewsArea(workspace: Workspace, open: OpenFiles): Area {
  const { disk } = workspace
  return {
    routes: [
      {
        at: 'GET /api/local-doc-preview',
        async answer({ url }) {
          const file = open.asked(url.searchParams)
          return { body: await readApart(path.posix.basename(file), disk.bytes(file)) }
        },
      },
      {
        at: `GET ${HTML}*`,
        open: true,
        framed: true,
        answer({ url }) {
          const [grant = '', ...names] = url.pathname.slice(HTML.length).split('/').map(decodeURIComponent)
          const page = open.granted(grant)
          if (!page) return { status: 404 }
          const file = path.posix.join(path.posix.dirname(page), ...names)
          const isBeside = workspace.isInProject(file) && file.startsWith(`${path.posix.dirname(page)}/`)
          if (file !== page && !isBeside) return { status: 404 }
          const bytes = disk.bytes(file)
          const isPage = mimeTypeOf(file).startsWith('text/html')
          return shown(isPage ? guardedPage(pageText(bytes)) : bytes, file, {
            ...headersOfOthers({ libraries: true }),
            'content-security-policy': PAGE_POLICY,
          })
        },
      },
      {
        at: `GET ${PDF}*`,
        open: true,
        framed: true,
        answer({ url }) {
          const [grant = '', name] = url.pathname.slice(PDF.length).split('/').map(decodeURIComponent)
          const file = open.granted(grant)
          if (!file) return { status: 404 }
          if (name === 'file') return shown(disk.bytes(file), file)
          return shown(viewer(`${PDF}${encodeURIComponent(grant)}/file`), 'viewer.html')
        },
      },
      {
        at: `GET ${PDF_LIBRARY}*`,
        open: true,
        framed: true,
        answer({ url }) {
          const name = url.pathname.slice(PDF_LIBRARY.length)
          if (!/^(?:legacy\/build|cmaps|standard_fonts|wasm|iccs)\/[\w.-]+$/.test(name))
            return { status: 404 }
          try {
            return shown(readFileSync(path.join(pdfLibrary(), name)), name)
          } catch {
            return { status: 404 }
          }
        },
      },
    ],
  }
}

function shown(body: Buffer | string, name: string, headers: Record<string, string> = {}): HttpAnswer {
  return { body, headers: { 'content-type': mimeTypeOf(name), ...headers } }
}

const pdfLibrary = () => path.dirname(createRequire(import.meta.url).resolve('pdfjs-dist/package.json'))

/** Draws the pages around the reader; browsers have no PDF view of their own inside a sandbox. */
const viewer = (file: string) => `<!doctype html>
<html lang="en">
  <meta charset="utf-8" />
  <meta name="viewport" content="width=device-width, initial-scale=1" />
  <title>PDF</title>
  <style>
    :root { color-scheme: light dark; }
    body { margin: 0; padding: 8px; background: light-dark(#ececea, #262625); font: 15px system-ui; }
    canvas { display: block; width: 100%; margin-bottom: 8px; background: #fff; box-shadow: 0 1px 4px #0004; }
    p { padding: 40px 20px; text-align: center; color: light-dark(#555, #bbb); }
  </style>
  <body>
    <script type="module">
      const library = new URL('${PDF_LIBRARY}', location.href).href
      const say = text => { document.body.append(Object.assign(document.createElement('p'), { textContent: text })) }
      try {
        // The package's other build needs the newest browsers, and draws nothing in those of a year ago.
        const pdf = await import(library + 'legacy/build/pdf.min.mjs')
        // A page without an origin has no worker of its own.
        globalThis.pdfjsWorker = await import(library + 'legacy/build/pdf.worker.min.mjs')
        const file = await pdf.getDocument({
          url: new URL('${file}', location.href).href,
          cMapUrl: library + 'cmaps/', standardFontDataUrl: library + 'standard_fonts/',
          wasmUrl: library + 'wasm/', iccUrl: library + 'iccs/',
        }).promise
        const width = () => (document.body.clientWidth - 16) * devicePixelRatio
        const draw = async canvas => {
          const page = await file.getPage(Number(canvas.dataset.page))
          const viewport = page.getViewport({ scale: width() / page.getViewport({ scale: 1 }).width })
          Object.assign(canvas, { width: viewport.width, height: viewport.height })
          await page.render({ canvas, viewport }).promise
          const { items } = await page.getTextContent()
          canvas.ariaLabel = items.map(({ str }) => str).join(' ')
        }
        const sight = new IntersectionObserver(seen => {
          for (const { isIntersecting, target } of seen) {
            if (!isIntersecting) continue
            sight.unobserve(target)
            void draw(target)
          }
        }, { rootMargin: '1500px' })
        const { width: w, height: h } = (await file.getPage(1)).getViewport({ scale: 1 })
        for (let number = 1; number <= file.numPages; number++) {
          const canvas = Object.assign(document.createElement('canvas'), { role: 'img', width: w, height: h })
          canvas.dataset.page = number
          document.body.append(canvas)
          sight.observe(canvas)
        }
      } catch (error) {
        say(error.message)
      }
    </script>
  </body>
</html>
`
