// File previews for the web view of a phone: HTML pages with the files next to them, and PDFs in a viewer. Other
// documents are parsed here and drawn by the app.
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import path from 'node:path'
import { guardedPage, headersOfOthers, LIBRARIES } from '@tarn/shared/pagesOfOthers'
import { readDocumentInWorker } from '../documents/readDocumentInWorker.ts'
import { decodeWebText } from '../machine/decodeWebText.ts'
import { mimeTypeOf } from '../machine/mimeTypes.ts'
import type { ApiEndpoints, HttpResponse } from '../service/endpoints.ts'
import type { DesktopWorkspace } from '../workspace/desktopWorkspace.ts'
import type { FileAccessControl } from '../workspace/fileAccessControl.ts'

/**
 * Serves previews over four GET routes. The document route resolves the path from the query and
 * returns what the worker parsed from the bytes. The HTML and PDF viewer routes are marked public
 * and find their file through a grant, the first path segment after the prefix. The viewer page
 * then loads its library through the third prefix and the PDF through its own address with `/file`
 * added. These three routes answer through `previewResponse`, or with a bare 404 if nothing
 * matches.
 */
const HTML_PATH = '/api/local-html/'
const PDF_VIEWER_PATH = '/api/local-pdf-viewer/'
const PDF_LIBRARY_PATH = '/api/local-pdf-library/'

/**
 * The single quotes belong to the CSP keyword. Without them, `self` would be read as a host name.
 */
const ALLOWED_SOURCES = `'self' ${LIBRARIES.join(' ')}`
/** A page in a project may load public libraries and the files next to it, but can't send data anywhere. */
const PAGE_POLICY =
  `default-src 'none'; script-src ${ALLOWED_SOURCES} 'unsafe-inline' 'unsafe-eval' blob:; style-src ${ALLOWED_SOURCES} 'unsafe-inline'; ` +
  `font-src ${ALLOWED_SOURCES} data:; ` +
  "img-src 'self' data: blob:; media-src 'self' data: blob:; worker-src blob:; form-action 'none'"

export function filePreviewEndpoints(
  workspace: DesktopWorkspace,
  fileAccess: FileAccessControl,
): ApiEndpoints {
  const { disk } = workspace
  return {
    routes: [
      {
        pattern: 'GET /api/local-doc-preview',
        async respond({ url }) {
          const file = fileAccess.resolveRequestedPath(url.searchParams)
          return { body: await readDocumentInWorker(path.posix.basename(file), disk.readBytes(file)) }
        },
      },
      {
        pattern: `GET ${HTML_PATH}*`,
        isPublic: true,
        allowsSandboxedPages: true,
        respond({ url }) {
          // Splitting comes before decoding, so an encoded slash can't shift the grant.
          // `/api/local-html/abc/img/a%20b.png` gives the grant `abc` and the names `img` and `a
          // b.png`.
          const [grant = '', ...names] = url.pathname
            .slice(HTML_PATH.length)
            .split('/')
            .map(decodeURIComponent)
          const page = fileAccess.findGrantedPath(grant)
          if (!page) return { status: 404 }
          // The page's own name is part of its address, so relative links in it resolve to further
          // names under the same grant. For the page `/p/site/index.html`, the names `css` and
          // `a.css` give `/p/site/css/a.css`. `join` also resolves `..`, so the check below sees
          // the final path.
          const file = path.posix.join(path.posix.dirname(page), ...names)
          // The slash at the end matters: without it, `/p/site2/a.css` would count as part of
          // `/p/site`.
          const isInPageFolder =
            workspace.isInProject(file) && file.startsWith(`${path.posix.dirname(page)}/`)
          // The granted page itself is served even outside a project. An address without a file
          // name leads to the folder, which fails both conditions.
          if (file !== page && !isInPageFolder) return { status: 404 }
          const bytes = disk.readBytes(file)
          // Only HTML is decoded to text and passed through `guardedPage`. Images, scripts and
          // other files keep their exact bytes.
          const isPage = mimeTypeOf(file).startsWith('text/html')
          // The policy comes after the spread, so it replaces one of the same name from
          // `headersOfOthers`.
          return previewResponse(isPage ? guardedPage(decodeWebText(bytes)) : bytes, file, {
            ...headersOfOthers({ libraries: true }),
            'content-security-policy': PAGE_POLICY,
          })
        },
      },
      {
        pattern: `GET ${PDF_VIEWER_PATH}*`,
        isPublic: true,
        allowsSandboxedPages: true,
        respond({ url }) {
          // `/api/local-pdf-viewer/abc` returns the viewer page, and
          // `/api/local-pdf-viewer/abc/file` the PDF itself. Any other name after the grant also
          // gets the viewer page.
          const [grant = '', name] = url.pathname
            .slice(PDF_VIEWER_PATH.length)
            .split('/')
            .map(decodeURIComponent)
          const file = fileAccess.findGrantedPath(grant)
          if (!file) return { status: 404 }
          if (name === 'file') return previewResponse(disk.readBytes(file), file)
          // The grant was decoded above, so it has to be encoded again for the address.
          // `viewer.html` isn't a file; the name only determines the content type.
          return previewResponse(
            pdfViewerPage(`${PDF_VIEWER_PATH}${encodeURIComponent(grant)}/file`),
            'viewer.html',
          )
        },
      },
      {
        pattern: `GET ${PDF_LIBRARY_PATH}*`,
        isPublic: true,
        allowsSandboxedPages: true,
        respond({ url }) {
          const name = url.pathname.slice(PDF_LIBRARY_PATH.length)
          // Accepts one file name directly in one of the listed folders. `cmaps/a/b` fails because
          // the name can't contain a slash, and an encoded character fails because of its percent
          // sign.
          if (!/^(?:legacy\/build|cmaps|standard_fonts|wasm|iccs)\/[\w.-]+$/.test(name))
            return { status: 404 }
          // Covers a missing file as well as a missing package, because `pdfLibraryFolder`
          // resolves the package on each call.
          try {
            return previewResponse(readFileSync(path.join(pdfLibraryFolder(), name)), name)
          } catch {
            return { status: 404 }
          }
        },
      },
    ],
  }
}

/**
 * Derives the content type from the name alone. The extra headers are spread last, so they could
 * replace it.
 */
function previewResponse(
  body: Buffer | string,
  name: string,
  headers: Record<string, string> = {},
): HttpResponse {
  return { body, headers: { 'content-type': mimeTypeOf(name), ...headers } }
}

/**
 * An ES module has no `require`, so one is created to find the installed package. As this is a
 * function, a missing package fails the library request and not the loading of this module.
 */
const pdfLibraryFolder = () => path.dirname(createRequire(import.meta.url).resolve('pdfjs-dist/package.json'))

/**
 * Returns an HTML page that displays a PDF, because browsers have no PDF viewer inside a sandbox. Only the PDF pages
 * near the visible area are drawn.
 */
const pdfViewerPage = (file: string) => `<!doctype html>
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
      const libraryUrl = new URL('${PDF_LIBRARY_PATH}', location.href).href
      const showMessage = text => {
        document.body.append(Object.assign(document.createElement('p'), { textContent: text }))
      }
      try {
        // The package's default build requires the newest browsers. In a browser that is a year old, pages stay blank.
        const pdfjs = await import(libraryUrl + 'legacy/build/pdf.min.mjs')
        // A page without an origin can't start a worker from a URL, so load its code into the page itself.
        globalThis.pdfjsWorker = await import(libraryUrl + 'legacy/build/pdf.worker.min.mjs')
        const pdf = await pdfjs.getDocument({
          url: new URL('${file}', location.href).href,
          cMapUrl: libraryUrl + 'cmaps/', standardFontDataUrl: libraryUrl + 'standard_fonts/',
          wasmUrl: libraryUrl + 'wasm/', iccUrl: libraryUrl + 'iccs/',
        }).promise
        const canvasWidth = () => (document.body.clientWidth - 16) * devicePixelRatio
        const drawPage = async canvas => {
          const page = await pdf.getPage(Number(canvas.dataset.page))
          const viewport = page.getViewport({ scale: canvasWidth() / page.getViewport({ scale: 1 }).width })
          Object.assign(canvas, { width: viewport.width, height: viewport.height })
          await page.render({ canvas, viewport }).promise
          const { items } = await page.getTextContent()
          canvas.ariaLabel = items.map(({ str }) => str).join(' ')
        }
        const visibilityObserver = new IntersectionObserver(entries => {
          for (const { isIntersecting, target } of entries) {
            if (!isIntersecting) continue
            visibilityObserver.unobserve(target)
            void drawPage(target)
          }
        }, { rootMargin: '1500px' })
        const { width, height } = (await pdf.getPage(1)).getViewport({ scale: 1 })
        for (let pageNumber = 1; pageNumber <= pdf.numPages; pageNumber++) {
          const canvas = Object.assign(document.createElement('canvas'), { role: 'img', width, height })
          canvas.dataset.page = pageNumber
          document.body.append(canvas)
          visibilityObserver.observe(canvas)
        }
      } catch (error) {
        showMessage(error.message)
      }
    </script>
  </body>
</html>
`
