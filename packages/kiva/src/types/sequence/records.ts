// What a sequence diagram consists of once it is read. Callers of `parse` see these records.

export const NotePlacement = { leftOf: 0, rightOf: 1, over: 2 } as const
export type NotePlacement = (typeof NotePlacement)[keyof typeof NotePlacement]

/** A text after a statement's keyword or colon. */
export interface MessageText {
  text: string
  /** Asked for by "wrap:" or "nowrap:" in front of the text. */
  wrap?: boolean
}

export interface BoxData {
  text?: string
  color: string
  wrap?: boolean
}

/** Participants that stand on one ground. */
export interface SequenceBox {
  name?: string
  wrap: boolean
  /** As written, or "transparent". */
  fill: string
  /** An id declared twice while the box was open is listed twice. */
  actorKeys: string[]
}

export interface SequenceActor {
  box?: SequenceBox
  name: string
  /** The label: the alias, else the id. */
  description: string
  wrap: boolean
  /** The ids of the records built before and after this one. */
  prevActor?: string
  nextActor?: string
  links: Map<string, unknown>
  properties: Map<string, unknown>
  /** Any text; what isn't in `PARTICIPANT_KINDS` is drawn as a participant. */
  type: string
  details?: string
}

export interface MessageNumbering {
  start?: number
  step?: number
  visible: boolean
}

/** Arrows, notes, the borders of blocks, activations and numberings, each at its place in the text. */
export interface SequenceMessage {
  /** Its place in the list, as text. */
  id: string
  from?: string
  to?: string
  message: string | MessageNumbering
  wrap: boolean
  /** See `MessageType`; arrows are the keys of `ARROW_STYLES`. */
  type: number
  activate?: boolean
  /** 0 for none, else the type of the entry for the mark, or `CENTRAL_CONNECTION_AT_BOTH_ENDS`. */
  centralConnection?: number
  placement?: NotePlacement
}

export interface SequenceNote {
  actor: string | readonly [string, string]
  placement: NotePlacement
  message: string
  wrap: boolean
}

/** What the parser asks of the model, in the order of the text. */
export type SequenceStatement =
  | {
      type: 'addParticipant' | 'createParticipant'
      actor: string
      /** Declarations only. */
      draw?: 'participant' | 'actor'
      description?: MessageText
      config?: string
    }
  | { type: 'destroyParticipant'; actor: string }
  | {
      type: 'addMessage'
      from: string
      to: string
      signalType: number
      msg: MessageText
      activate?: boolean
      centralConnection?: number
    }
  /** An activation begins or ends, or a lifeline is marked. */
  | { type: 'markParticipant'; actor: string; signalType: number }
  | {
      type: 'addNote'
      actor: string | readonly [string, string]
      placement: NotePlacement
      text: MessageText
    }
  | { type: 'addLinks' | 'addALink' | 'addProperties' | 'addDetails'; actor: string; text: MessageText }
  | { type: 'sequenceIndex'; numbering: MessageNumbering }
  | { type: 'boxStart'; boxData: BoxData }
  | { type: 'boxEnd' }
  /** A block begins, ends, or goes on with its next section. */
  | { type: 'blockBorder'; signalType: number; text?: MessageText }
