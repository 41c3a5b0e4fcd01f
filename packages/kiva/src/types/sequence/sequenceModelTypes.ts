// The parts of a sequence diagram after parsing. Callers of `parse` receive these objects.

export const NotePlacement = { leftOf: 0, rightOf: 1, over: 2 } as const
export type NotePlacement = (typeof NotePlacement)[keyof typeof NotePlacement]

/** The text after a keyword or a colon. */
export interface MessageText {
  text: string
  /** Set by "wrap:" or "nowrap:" at the beginning of the text. */
  wrap?: boolean
}

export interface BoxData {
  text?: string
  color: string
  wrap?: boolean
}

/** A colored box around participants. */
export interface SequenceBox {
  name?: string
  wrap: boolean
  /** The color as written in the diagram, or "transparent". */
  fill: string
  /** Ids of the participants in the box. An id appears twice if it was declared twice. */
  actorKeys: string[]
}

export interface SequenceActor {
  box?: SequenceBox
  name: string
  /** The label: the alias, or the id if there is no alias. */
  description: string
  wrap: boolean
  /** Ids of the participants that were added before and after this one. */
  prevActor?: string
  nextActor?: string
  links: Map<string, unknown>
  properties: Map<string, unknown>
  /** Can be any text. Types that aren't in `PARTICIPANT_KINDS` are drawn like "participant". */
  type: string
  details?: string
}

export interface AutonumberSettings {
  start?: number
  step?: number
  visible: boolean
}

/**
 * An event of the diagram: a message, a note, an activation, a numbering, or the border of a block. One list contains
 * all events in the order of the text.
 */
export interface SequenceMessage {
  /** Index in the list of all events, as a string. */
  id: string
  from?: string
  to?: string
  message: string | AutonumberSettings
  wrap: boolean
  /** A value of `MessageType` or, for arrows, a key of `ARROW_STYLES`. */
  type: number
  activate?: boolean
  /**
   * Which ends of the message have a dot: 0 for none, a `MessageType` for one end, `DOTS_ON_BOTH_LIFELINES_CODE`
   * for both.
   */
  centralConnection?: number
  placement?: NotePlacement
}

export interface SequenceNote {
  actor: string | readonly [string, string]
  placement: NotePlacement
  message: string
  wrap: boolean
}

/** A change that the parser applies to the model. */
export type SequenceStatement =
  | {
      type: 'addParticipant' | 'createParticipant'
      actor: string
      /**
       * Only declarations such as "participant A as Alice" set `draw`, `description` and `config`. Other statements
       * just mention the participant.
       */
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
  /** Begins or ends an activation, or adds a dot to a lifeline. */
  | { type: 'markParticipant'; actor: string; signalType: number }
  | {
      type: 'addNote'
      actor: string | readonly [string, string]
      placement: NotePlacement
      text: MessageText
    }
  | { type: 'addLinks' | 'addALink' | 'addProperties' | 'addDetails'; actor: string; text: MessageText }
  | { type: 'sequenceIndex'; numbering: AutonumberSettings }
  | { type: 'boxStart'; boxData: BoxData }
  | { type: 'boxEnd' }
  /** Begins or ends a block, or begins its next section. */
  | { type: 'blockBorder'; signalType: number; text?: MessageText }
