// Sample reply with two Wardley maps of a tea shop, in English and in Chinese.
import { diagramCodeBlock } from './diagramCodeBlock.ts'

/**
 * The first coordinate is the height, from 0 at the bottom to 1 at the top, and the second is the
 * evolution from left to right. Kettle thus evolves from 0.30 to 0.55 at the same height.
 * Components inside the pipeline give just their evolution, because they belong to the height of
 * 电.
 */
export const sampleWardleyMaps = [
  'What the tea shop at the harbour depends on:',
  diagramCodeBlock(`
wardley-beta
title Value chain of a tea shop
size [700, 500]

anchor Sailors [0.95, 0.55]
component Cup of Tea [0.80, 0.58]
component Cup [0.70, 0.80]
component Tea [0.62, 0.70]
component Hot Water [0.50, 0.60]
component Kettle [0.36, 0.30] (build)
component Power [0.12, 0.72] inertia
evolve Kettle 0.55

Sailors -> Cup of Tea
Cup of Tea -> Cup
Cup of Tea -> Tea
Cup of Tea -> Hot Water
Hot Water -> Kettle
Kettle -> Power ; needs
`),
  '同一家茶馆，用中文写：',
  diagramCodeBlock(`
wardley-beta
title 茶馆的价值链
size [700, 500]
evolution "起源" -> "定制" -> "产品" -> "商品"

anchor "水手" [0.95, 0.55]
component "一杯茶" [0.78, 0.60]
component "热水" [0.52, 0.70]
component "水壶" [0.36, 0.32]
component "电" [0.15, 0.60]
pipeline "电" {
  component "风力" [0.45]
  component "煤" [0.80]
}

"水手" -> "一杯茶"
"一杯茶" +'需要'> "热水"
"热水" -> "水壶"
"水壶" -.-> "电"
`),
].join('\n\n')
