// Sample reply with two requirement diagrams, in English and in Chinese.
import { diagramCodeBlock } from './diagramCodeBlock.ts'

/**
 * Relations point at requirements and elements by name, so a name must be the same in both places,
 * including the quoted Chinese ones. The first diagram chains them: visible contains brightness,
 * and lens satisfies brightness. The second has two separate pairs, and its offline requirement
 * goes without a verifymethod.
 */
export const sampleRequirementDiagrams = [
  'What the lamp has to do, and what makes sure of it:',
  diagramCodeBlock(`
requirementDiagram
  requirement visible {
    id: 1
    text: "Ships see the light from 20 miles & in any weather"
    risk: high
    verifymethod: test
  }
  performanceRequirement brightness {
    id: 1.1
    text: "At least 350 000 candela"
    risk: medium
    verifymethod: analysis
  }
  element lens {
    type: "glass, third order"
    docRef: docs/lens.md
  }
  visible - contains -> brightness
  lens - satisfies -> brightness
`),
  '登录的要求:',
  diagramCodeBlock(`
requirementDiagram
  requirement "登录安全" {
    id: "REQ-1"
    text: "每次登录都要在手机上确认,三十秒内有效"
    risk: high
    verifymethod: test
  }
  functionalRequirement "离线可读" {
    id: "REQ-2"
    text: "没有网络时也能阅读对话"
    risk: low
  }
  element "认证服务" {
    type: "服务"
  }
  element "本地缓存" {
    type: "数据库"
  }
  "认证服务" - satisfies -> "登录安全"
  "本地缓存" - satisfies -> "离线可读"
`),
].join('\n\n')
