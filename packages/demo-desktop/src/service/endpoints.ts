// The parts of the service that each area (pairing, threads, git, …) provides: requests, streams, commands and HTTP
// routes.
import type { IncomingMessage } from 'node:http'
import type { WebSocket } from 'ws'
import type { Stop } from '../clock.ts'
import type { JsonObject } from './fields.ts'

/** The paired device that sent a request. */
export interface RequestingDevice {
  deviceId: string
  /** The origin under which the device reaches this computer. URLs that are sent to the device start with it. */
  origin: string
}

export type RequestHandler = (payload: JsonObject, caller: RequestingDevice) => unknown

export interface StreamSubscriber {
  /** Values that are sent in the same turn of the event loop are combined into one message. */
  send(value: unknown): void
  /** Ends the subscription. The phone then subscribes again. */
  end(): void
}

export type StreamHandler = (
  payload: JsonObject,
  subscriber: StreamSubscriber,
  caller: RequestingDevice,
) => Stop

/** Handles one type of command that is sent with "orchestration.dispatchCommand". */
export type CommandHandler = (command: JsonObject, caller: RequestingDevice) => unknown

export interface HttpRequest {
  url: URL
  request: IncomingMessage
  caller: RequestingDevice | null
  /** Reads the complete body. If it has more than `limit` bytes, the request fails with status 413. */
  body(limit?: number): Promise<Buffer>
  json(limit?: number): Promise<JsonObject>
}

export interface HttpResponse {
  status?: number
  headers?: Record<string, string>
  /** Buffers and strings are sent as they are, everything else as JSON. */
  body?: unknown
}

export interface HttpRoute {
  /**
   * Method and path, such as "GET /api/auth/session". If the path ends in "*", the route also matches everything below
   * it.
   */
  pattern: string
  /** Can be requested without the credentials of a paired device. */
  isPublic?: true
  /** Can be requested by pages in a sandbox, which have no origin. */
  allowsSandboxedPages?: true
  respond(request: HttpRequest): HttpResponse | Promise<HttpResponse>
}

export interface WebSocketRoute {
  path: string
  /** Called before the WebSocket upgrade. If it returns an HTTP status, the upgrade is rejected with that status. */
  rejectionStatus?(url: URL): number | null
  connect(socket: WebSocket, caller: RequestingDevice, url: URL): void
}

export interface ApiEndpoints {
  requests?: Readonly<Record<string, RequestHandler>>
  streams?: Readonly<Record<string, StreamHandler>>
  commands?: Readonly<Record<string, CommandHandler>>
  routes?: readonly HttpRoute[]
  sockets?: readonly WebSocketRoute[]
  /** Called when the desktop closes. */
  close?: Stop
}
