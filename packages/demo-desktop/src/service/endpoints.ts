// What an area of the service (pairing, threads, git …) brings: its requests, streams, commands and routes.
import type { IncomingMessage } from 'node:http'
import type { WebSocket } from 'ws'
import type { Stop } from '../clock.ts'
import type { JsonObject } from './fields.ts'

/** The paired device that asks. */
export interface RequestingDevice {
  deviceId: string
  /** Under which address it reaches this computer; pages and pictures for it lie there. */
  origin: string
}

export type RequestHandler = (payload: JsonObject, caller: RequestingDevice) => unknown

export interface StreamSubscriber {
  /** Values of one turn of the event loop travel together. */
  send(value: unknown): void
  /** Ends the subscription; the phone then subscribes again. */
  end(): void
}

export type StreamHandler = (
  payload: JsonObject,
  subscriber: StreamSubscriber,
  caller: RequestingDevice,
) => Stop

/** One command type of "orchestration.dispatchCommand". */
export type CommandHandler = (command: JsonObject, caller: RequestingDevice) => unknown

export interface HttpRequest {
  url: URL
  request: IncomingMessage
  caller: RequestingDevice | null
  /** The whole body; refused with 413 when it is longer than `limit` bytes. */
  body(limit?: number): Promise<Buffer>
  json(limit?: number): Promise<JsonObject>
}

export interface HttpResponse {
  status?: number
  headers?: Record<string, string>
  /** Bytes and texts go out as they are, everything else as JSON. */
  body?: unknown
}

export interface HttpRoute {
  /** "GET /api/auth/session"; a path that ends in "*" takes everything below it. */
  pattern: string
  /** Answered without a paired device's credential. */
  isPublic?: true
  /** Asked by pages in a sandbox, which have no origin. */
  allowsSandboxedPages?: true
  respond(question: HttpRequest): HttpResponse | Promise<HttpResponse>
}

export interface WebSocketRoute {
  path: string
  /** Runs before the upgrade; a status refuses it. */
  rejectionStatus?(url: URL): number | null
  connect(socket: WebSocket, caller: RequestingDevice, url: URL): void
}

export interface Endpoints {
  requests?: Readonly<Record<string, RequestHandler>>
  streams?: Readonly<Record<string, StreamHandler>>
  commands?: Readonly<Record<string, CommandHandler>>
  routes?: readonly HttpRoute[]
  sockets?: readonly WebSocketRoute[]
  /** Called when the desktop closes. */
  close?: Stop
}
