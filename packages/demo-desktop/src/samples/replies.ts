// Long sample replies: one with every kind of Markdown block, and one to scroll through.
export const replyWithEveryMarkdownBlock = `# The lamp, in every form

The lamp follows the **almanac**, the *light sensor* and ~~the clock~~ the tide. Its heart is \`src/lamp.ts\`, about 40 lines; the wiring is in [the plan](docs/wiring.md).

## What happens at dusk

1. The sensor reports less than 40 lux.
2. The dimmer waits until the light has settled:
   - three readings in a row,
   - each at least a minute apart.
3. The lamp comes on.

- [x] Read the sensor
- [x] Follow the almanac
- [ ] Warn the ferry

> [!TIP]
> Press the brass button twice to turn the lamp by hand.

> [!WARNING]
> The sensor must not see its own lamp.

| Season | Sunset | Lamp on | Power |
| :-- | :-: | --: | --: |
| Winter | 16:12 | 16:30 | 41 kWh |
| Spring | 19:48 | 20:05 | 28 kWh |
| Summer | 21:55 | 22:20 | 12 kWh |

\`\`\`ts
export function brightness(lux: number): number {
  // Below 5 lux the eye no longer notices the difference.
  return lux > 40 ? 0 : Math.min(1, (40 - lux) / 35)
}
\`\`\`

\`\`\`diff
- const dusk = new Date().getUTCHours() > 18
+ const dusk = almanac.isDusk(now)
\`\`\`

The light falls off with the square of the distance, $E = \\frac{I}{d^2}$, so a ship at a distance $d$ sees

$$
E(d) = \\frac{I_0 \\, e^{-\\mu d}}{4 \\pi d^2}
$$

On a clear evening it looks like this:

![The harbour at sunset](/home/demo/lighthouse/pictures/harbour.png)

How the parts fit together:

\`\`\`vurezad
flowchart LR
  Sensor -->|lux| Dimmer
  Almanac -->|sunset| Dimmer
  Dimmer --> Lamp
  Lamp -.->|seen by| Ship
\`\`\`

\`\`\`openui
{"blocks":[
  {"type":"stats","items":[
    {"label":"Nights lit","value":"212","detail":"this year","tone":"success"},
    {"label":"Power","value":"418 kWh","tone":"accent"},
    {"label":"Faults","value":2,"tone":"warning"}]},
  {"type":"bar-chart","title":"Hours of light","items":[
    {"label":"Mon","value":9},{"label":"Tue","value":10},{"label":"Wed","value":8},{"label":"Thu","value":11}]}
]}
\`\`\`

---

More about lamps: <https://example.com/lamps>. 灯塔在日落后亮起。`

/**
 * Builds one entry of the log from nothing but its index, so the text is the same on every run.
 * The index must be a whole number from 0 up, because a negative one would find no place in the
 * list.
 */
const paragraph = (index: number) => {
  const [place, thing] = (
    [
      ['the harbour wall', 'a brass lamp'],
      ['the tide gauge', 'a column of numbers'],
      ['the keeper’s kitchen', 'a cold cup of tea'],
      ['the fog horn', 'a long low note'],
      ['the ferry stage', 'eleven wet umbrellas'],
    ] as const
  )[index % 5]!
  // Every fourth entry gets a heading, starting with `Night 1` and then `Night 5`. The places
  // repeat every five entries, so the headings fall on different places. The hour moves on by 3
  // and wraps at 12, where the remainder 0 is shown as 12: the indexes 0 to 4 give 12, 3, 6, 9 and
  // 12.
  return `${index % 4 === 0 ? `## Night ${index + 1}\n\n` : ''}At ${place} there was ${thing}, and nobody had written down why. The log of that night says only that the wind turned to the north at ${(index * 3) % 12 || 12}, that the light was steady, and that the sea was louder than usual. Whoever reads it later will have to guess the rest, which is what logs are for.`
}

/**
 * Joins 24 entries, six of them with a heading, the last being `Night 21`. The blank line between
 * them is needed because Markdown would otherwise run neighbouring entries together into one
 * paragraph.
 */
export const longSampleReply = Array.from({ length: 24 }, (_, index) => paragraph(index)).join('\n\n')
