// Sample reply with railroad diagrams of date formats, written in four grammar notations.
import { diagramCodeBlock } from './diagramCodeBlock.ts'

/**
 * Each notation joins and repeats in its own way: nested calls, commas in EBNF, spaces in ABNF and
 * PEG. In ABNF 4DIGIT means exactly four digits and 1*2DIGIT one or two. PEG tries choices in
 * order, so Month takes 十 first, with 一 or 二 after it if present, and a single digit otherwise.
 */
export const sampleRailroadDiagrams = [
  "How dates are written in the lighthouse's log, as nested calls:",
  diagramCodeBlock(`
railroad-beta
title Dates in the log
date = sequence(nonterminal("day"), terminal(" "), nonterminal("month"), optional(nonterminal("year")));
day = oneOrMore(nonterminal("digit"));
month = choice(terminal("June"), terminal("July"), terminal("August"));
digit = special("0 to 9");
`),
  'In EBNF:',
  diagramCodeBlock(`
railroad-ebnf-beta

date = [ weekday, "," ], day, month, year?;
weekday = "Sat" | "Sun" | "fog & storm";
day = digit, digit?;
year = { digit };
`),
  'In ABNF, as used in internet standards:',
  diagramCodeBlock(`
railroad-abnf-beta
; the date of a message
date = year "-" month "-" day;
year = 4DIGIT;
month = 2DIGIT;
day = 1*2DIGIT;
DIGIT = %x30-39;
`),
  '用 PEG 写中文日期：',
  diagramCodeBlock(`
railroad-peg-beta
title 中文日期
Date <- Year "年" Month "月" (Day "日")?;
Year <- Digit+;
Day <- Digit Digit? !Digit;
Month <- "十" ("一" / "二")? / Digit; # 一月到十二月
`),
].join('\n\n')
