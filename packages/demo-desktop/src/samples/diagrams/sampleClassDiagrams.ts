// Sample reply with two class diagrams, in English and in Chinese.
import { diagramCodeBlock } from './diagramCodeBlock.ts'

/**
 * Tildes stand for angle brackets, so Lens~T~ reads as a generic class, and relations name it as
 * plain Lens. The star after Beam marks focus as abstract. Apprentice has no body and realizes the
 * Keeper interface. In the Chinese diagram the classes have Latin ids with Chinese labels, and
 * Ship has a relation to itself.
 */
export const sampleClassDiagrams = [
  'How the parts of the lighthouse fit together:',
  diagramCodeBlock(`
classDiagram
  namespace Tower {
    class Lamp {
      +int brightness
      +light(seconds) void
      +isLit() bool
    }
    class Lens~T~ {
      +List~T~ prisms
      +focus(beam) Beam*
    }
  }
  class Keeper {
    <<interface>>
    +String name
    +check(lamp) Report
  }
  class Apprentice
  class Logbook {
    -Map~Date,Report~ pages
    +write(report)
  }
  Lamp "1" *-- "1..4" Lens : shines through
  Keeper "1" --> "1..*" Lamp : looks after
  Keeper <|.. Apprentice
  Keeper "0..*" --> "1" Logbook : writes
  note for Logbook "One page for each night & never a page less"
`),
  '同样的结构，用在港口：',
  diagramCodeBlock(`
classDiagram
  namespace 港口 {
    class Ship["船"] {
      +String 船名
      +int 吨位
      +靠岸(码头) bool
    }
    class Pier["码头"]
  }
  class Cargo["货物"] {
    +double 重量
  }
  Ship "0..*" --> "1" Pier : 停靠
  Ship "1" o-- "0..*" Cargo : 装载
  Ship --> Ship : 拖带
`),
].join('\n\n')
