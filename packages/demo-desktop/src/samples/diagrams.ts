// Diagrams as agents write them, and one that can't be drawn.

const fence = (text: string) => `\`\`\`vurezad\n${text.trim()}\n\`\`\``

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
  'And this one has a mistake, so it stays as it was written:',
  fence('flowchart LR\n  Lamp --> (('),
].join('\n\n')
