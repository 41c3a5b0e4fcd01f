// What an area of the service (pairing, threads, git …) brings: its requests, streams, commands and routes.
import type { IncomingMessage } from 'node:http'
import type { WebSocket } from 'ws'
import type { Stop } from '../clock.ts'
import type { Fields } from './fields.ts'

/** The paired device that asks. */
export interface Caller {
  deviceId: string
  /** Under which address it reaches this computer; pages and pictures for it lie there. */
  origin: string
}

export type RequestAnswer = (payload: Fields, caller: Caller) => unknown

export interface Subscriber {
  /** Values of one turn of the event loop travel together. */
  send(value: unknown): void
  /** Ends the subscription; the phone then subscribes again. */
  end(): void
}

export type StreamAnswer = (payload: Fields, subscriber: Subscriber, caller: Caller) => Stop

/** One command type of "orchestration.dispatchCommand". */
export type CommandAnswer = (command: Fields, caller: Caller) => unknown

export interface HttpQuestion {
  url: URL
  request: IncomingMessage
  caller: Caller | null
  /** The whole body; refused with 413 when it is longer than `limit` bytes. */
  body(limit?: number): Promise<Buffer>
  json(limit?: number): Promise<Fields>
}

export interface HttpAnswer {
  status?: number
  headers?: Record<string, string>
  /** Bytes and texts go out as they are, everything else as JSON. */
  body?: unknown
}

export interface Route {
  /** "GET /api/auth/session"; a path that ends in "*" takes everything below it. */
  at: string
  /** Answered without a paired device's credential. */
  open?: true
  /** Asked by pages in a sandbox, which have no origin. */
  framed?: true
  answer(question: HttpQuestion): HttpAnswer | Promise<HttpAnswer>
}

export interface SocketRoute {
  path: string
  /** Runs before the upgrade; a status refuses it. */
  admit?(url: URL): number | null
  connect(socket: WebSocket, caller: Caller, url: URL): void
}

export interface Area {
  requests?: Readonly<Record<string, RequestAnswer>>
  streams?: Readonly<Record<string, StreamAnswer>>
  commands?: Readonly<Record<string, CommandAnswer>>
  routes?: readonly Route[]
  sockets?: readonly SocketRoute[]
  /** Called when the desktop closes. */
  close?: Stop
}
