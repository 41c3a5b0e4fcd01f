// Diagrams as agents write them, and one that can't be drawn.

const fence = (text: string) => `\`\`\`vurezad\n${text.trim()}\n\`\`\``

/**
 * Captions and fenced blocks alternate, and the blank line between them makes each caption a
 * Markdown paragraph of its own. In the first flowchart Wait leads back to Dark, so the drawing
 * has to cope with a loop. The last flowchart breaks off after two opening brackets; completing it
 * would make its caption untrue.
 */
export const diagrams = [
  'What the lamp does as it gets dark:',
  fence(`
flowchart TD
  Start([Sunset]) --> Dark{Dark enough?}
  Dark -- yes --> Light[Light the lamp]
  Dark -- no --> Wait[Wait a minute]
  Wait --> Dark
  subgraph Tower [灯塔]
    direction LR
    Light --> Turn((转动))
    Turn ==> Beam[光束]
  end
  subgraph Harbour [港口]
    Beam -.->|seen by| Ship[/渔船/]
    Ship --> Log[(航海日志)]
  end
  style Tower fill:#1f3a5f,color:#fff
`),
  'Who does what when a lamp is ordered:',
  fence(`
swimlane-beta TD
  subgraph Keeper [Keeper]
    Order([Order a lamp]) --> Sign{Approved?}
    Sign -- no --> Rest[Keep the old one]
  end
  subgraph Harbour [Harbour office 港务局]
    Check[Check the budget] --> Buy[Buy it]
  end
  subgraph Workshop [Workshop]
    Build[Build it in] --> Test[Test the beam]
  end
  Sign -- yes --> Check
  Buy --> Build
`),
  'And this one has a mistake, so it stays as it was written:',
  fence('flowchart LR\n  Lamp --> (('),
].join('\n\n')
