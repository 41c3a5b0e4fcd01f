// Development servers that agents start. Each one serves a folder of its project, and can only be reached from this
// machine.
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import path from 'node:path'
import type { DemoDisk } from './demoDisk.ts'
import { mimeTypeOf } from './mimeTypes.ts'

const listen = (server: Server, port: number): Promise<void> =>
  new Promise((resolve, reject) => {
    server.once('error', reject)
    server.listen(port, '127.0.0.1', resolve)
  })

export class DevServerRunner {
  private readonly disk: DemoDisk
  private readonly servers = new Map<string, Server>()
  /** The port of each folder's server. Kept after a server has stopped, so that it gets the same port next time. */
  private readonly ports = new Map<string, number>()

  constructor(disk: DemoDisk) {
    this.disk = disk
  }

  async startAndGetUrl(folder: string): Promise<string> {
    if (!this.servers.has(folder)) {
      const server = createServer((request, response) => {
        const file = this.readRequestedFile(folder, request.url ?? '/')
        if (file) response.writeHead(200, { 'content-type': file.type }).end(file.bytes)
        else response.writeHead(404, { 'content-type': 'text/plain' }).end('Not found')
      })
      // If another program uses the port by now, listen on any free one.
      await listen(server, this.ports.get(folder) ?? 0).catch(() => listen(server, 0))
      // Another chat may have started the same website in the meantime.
      if (this.servers.has(folder)) server.close()
      else {
        this.servers.set(folder, server)
        this.ports.set(folder, (server.address() as AddressInfo).port)
      }
    }
    return `http://localhost:${this.ports.get(folder)}/`
  }

  /** Returns null if the folder has no such file, or if the address is invalid. */
  private readRequestedFile(folder: string, address: string): { type: string; bytes: Buffer } | null {
    try {
      const name = decodeURIComponent(address.split('?', 1)[0]!)
      const file = path.posix.join(folder, name.endsWith('/') ? `${name}index.html` : name)
      return file.startsWith(`${folder}/`)
        ? { type: mimeTypeOf(file), bytes: this.disk.readBytes(file) }
        : null
    } catch {
      return null
    }
  }

  /** Returns false if no server was running. */
  stop(folder: string): boolean {
    const server = this.servers.get(folder)
    server?.close()
    server?.closeAllConnections()
    return this.servers.delete(folder)
  }

  close(): void {
    for (const folder of [...this.servers.keys()]) this.stop(folder)
  }
}
