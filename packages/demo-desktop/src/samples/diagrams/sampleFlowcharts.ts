// Sample reply with flowcharts. The last one has a syntax error, so it can't be drawn.
import { diagramCodeBlock } from './diagramCodeBlock.ts'

/**
 * Coast contains Tower and Harbour, and the edge from Beam to Ship stands after both inner groups
 * have ended, since it crosses from one to the other. The swimlanes do the same: Sign to Check and
 * Buy to Build come after the last lane. In the agent flow, Ask2 gets its shape right where an
 * edge first names it, then leads back to Search. The last flowchart has to keep its unclosed
 * brackets, or its caption would be wrong.
 */
export const sampleFlowcharts = [
  'What the lamp does as it gets dark:',
  diagramCodeBlock(`
flowchart TD
  Start([Sunset]) --> Dark{Dark enough?}
  Dark -- yes --> Light[Light the lamp]
  Dark -- no --> Wait[Wait a minute]
  Wait --> Dark
  subgraph Coast [海岸]
    subgraph Tower [灯塔]
      Light --> Turn((转动))
      Turn ==> Beam[光束]
    end
    subgraph Harbour [港口]
      Ship[/渔船/] --> Log[(航海日志)]
    end
    Beam -.->|seen by| Ship
  end
  style Tower fill:#1f3a5f,color:#fff
`),
  'Who does what when a lamp is ordered:',
  diagramCodeBlock(`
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
  'How I answer a question about the lamp:',
  diagramCodeBlock(`
agentflow-beta
  Ask@{ shape: input, label: "Your question" } --> Search
  flow Research [Research 调查]
    Search[[Search the logs]] --> Enough{Enough?}
    Enough --x Ask2@{ shape: action, label: "Ask the keeper" }
    Ask2 --> Search
    Enough --> Write[Write the answer]
  end
  Manual@{ shape: refdoc, label: "灯塔手册" } -.- Search
  connector Reply [Reply]
  Write --> Reply
`),
  'And this one has a mistake, so it’s shown as text:',
  diagramCodeBlock('flowchart LR\n  Lamp --> (('),
].join('\n\n')
