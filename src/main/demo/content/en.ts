/*
 * Supplies the English texts that demo mode shows in place of the user's own data, as one constant
 * without any logic. The seeding code turns notes, phrases, history and to-dos into database rows,
 * while terms and contacts end up in the settings. Many lists are read by position: an entry's
 * index decides its folder or group, its age, its shortcut, its action or its reminder. Moving,
 * adding or removing an entry therefore changes more than its text, and the tests check the
 * resulting numbers.
 */
import type { DemoContent } from './content'

/**
 * Order matters here. The first two notes get pinned and the last one goes to the deleted notes,
 * so the outdated draft must stay at the end. Phrases belong to groups in blocks of four: the
 * fifth, "Looks good to me", opens 'Engineering'. The 18 history pairs of spoken and final text
 * line up with a list of actions, so the fourth must remain a translation. The first four to-dos
 * get reminders, those from the seventh on are completed, and the first needs one ticked and one
 * open subtask. The first contact repeats `name`.
 */
export const CONTENT_EN: DemoContent = {
  name: 'Emma Clarke',
  folders: ['Product plans', 'Meeting minutes', 'Quick ideas'],
  notes: [
    [
      'Launch plan for the voice workspace',
      `## What we promise

1. Press a key anywhere, speak, and the text stands where you were writing.
2. Notes, phrases and history are one key away.
3. Nothing that was said is ever lost, not even offline.

## Before the launch

- [x] Pilot group of 40 people invited
- [x] Welcome note in both languages
- [ ] Release gate: a week without a lost dictation
- [ ] Launch film, 45 seconds, no voice-over

## Who decides

Emma decides on the date, Daniel on the release gate. Whoever is unsure asks in \`#launch\` first.`,
    ],
    [
      'Monday stand-up',
      `## Since Friday

- [x] Priya: first word appears 120 ms earlier
- [x] Lucas: notes keep their order after an import
- [ ] Daniel: the log of the pilot group is still too chatty

## Today

1. Read the eleven answers of the pilot group together.
2. Decide whether the new HUD goes into this build.
3. Freeze all texts at four o'clock.

## In the way

The test laptop with the old sound card is missing. Sofia asks at the front desk.`,
    ],
    [
      'Ideas for the first five minutes',
      `## A good first sentence

People don't know what to say when they are asked to say something. Let them answer a message instead.

## To try

- [ ] Offer a reply that is waiting in their own inbox
- [ ] Show the spoken and the written text side by side, once
- [x] Leave out the tour

## Measure

How many speak a second time without being asked to.`,
    ],
    [
      'Pilot rollout',
      `## Waves

1. The team itself, for one week.
2. 40 people who write a lot: support, law, sales.
3. Everybody on the waiting list, 200 a day.

## Stop when

- more than one dictation in a thousand fails
- anybody loses a text
- support needs longer than a day to answer

## Switch

\`rollout.share\` goes from 0 to 100. Back to 0 takes effect within a minute.`,
    ],
    [
      'Interview: a lawyer who dictates all day',
      `## What she does

Forty letters a week, two thirds of them dictated on the way to court. An assistant types them the next morning.

## What she said

1. "I don't want to watch the words appear. I want to look out of the window."
2. "Names must be right. Everything else I forgive."
3. "If it tidies up what I say, it has to tell me."

## For us

- [x] Import her list of names into the dictionary
- [ ] Show what was changed, on request
- [ ] Ask again in two weeks`,
    ],
    [
      'Small things the HUD could do',
      `## Quietly

- get smaller when the text is long
- step aside when it covers the cursor
- show nothing at all after the first hundred dictations

## Rather not

- [x] Sound effects for every state
- [x] A mascot

## Ask Lucas

Can it know where the cursor is in \`xterm\`?`,
    ],
    [
      'Release checklist',
      `## The day before

- [x] Version number and release notes
- [x] Upgrade from the last three versions tried
- [ ] Backup of the back end restored once, for real

## On the day

1. Build, sign, install on a clean machine.
2. Dictate one sentence in mail, chat and editor.
3. Raise \`rollout.share\` to 5 and have lunch.

## Afterwards

Two people read the feedback until the evening. Nobody merges.`,
    ],
    [
      'Design review: notes panel',
      `## Decided

1. The panel opens at the edge of the screen that has the pointer.
2. Arrows choose, \`Enter\` inserts, \`Escape\` gives the focus back.
3. Colours stay; they are how people find their notes.

## Open

- [ ] What happens to a very long title?
- [ ] Mia draws the empty state
- [x] Contrast in the dark theme checked`,
    ],
    [
      'Phrases for the launch week',
      `## Answers we will need often

- [x] "Does it work offline?"
- [x] "Where is my voice stored?"
- [ ] "Can my whole team have it?"

## Rule

One fact, one link, no exclamation mark. Noah reads every answer once before it becomes a phrase.`,
    ],
    [
      'Launch plan, first draft',
      `## Out of date

Replaced by "Launch plan for the voice workspace".

## What we thought then

1. Launch to everybody on one day.
2. Film of three minutes.
3. Feedback by e-mail only.`,
    ],
  ],
  groups: ['E-mail and chat', 'Engineering', 'Product review'],
  phrases: [
    "Thanks, I have it. I'll read it today and answer by this evening.",
    'Here is what we agreed on. Please tell me if I got anything wrong.',
    "Would twenty minutes tomorrow afternoon suit you? I'll send the questions beforehand.",
    'Could you give me an example? Then we are sure to mean the same thing.',
    'Looks good to me. Please merge when the checks are green.',
    "I can't reproduce this yet. Which steps led to it, in which version, and what did you expect?",
    "Let's keep this change small and do the rest in a second one.",
    'Please attach the log of that minute, and take out whatever is private.',
    "What will people be able to do afterwards that they can't do today?",
    "Let's try it with the pilot group for a week and decide by what we see.",
    'The draft is ready for review. Please leave your comments by Thursday noon.',
    'We accept it when somebody new gets through it without help and nothing is lost offline.',
  ],
  terms: ['Voice Workspace', 'Pilot Group', 'Release Gate', 'Rollout Share'],
  contacts: [
    'Emma Clarke',
    'Daniel Brooks',
    'Priya Raman',
    'Lucas Meyer',
    'Sofia Almeida',
    'Noah Bennett',
    'Mia Lindqvist',
    'Owen Fitzgerald',
    'Hannah Weiss',
    'Mateo Vargas',
    'Aisha Rahman',
    'Oliver Grant',
    'Chloe Martin',
    'Kenji Nakamura',
    'Grace Okafor',
    'Leo Novak',
    'Isabel Romero',
    'Samuel Hughes',
    'Nora Jensen',
    'Theo Laurent',
  ],
  history: [
    [
      'um so the retry should only run when the socket was closed by the by the other side not when we closed it ourselves',
      'The retry should only run when the other side closed the socket, not when we closed it ourselves.',
    ],
    [
      "hey priya the build is ready can you try it on the old laptop before lunch no wait before eleven that's better",
      'Hey Priya, the build is ready. Can you try it on the old laptop before eleven?',
    ],
    [
      'note to self uh the pilot group wants to see what was changed in their text but only when they ask for it',
      'The pilot group wants to see what was changed in their text, but only when they ask for it.',
    ],
    [
      "translate this into chinese thank you for the quick answer we'll send you the new version on thursday",
      '感谢您的快速回复。我们会在周四把新版本发给您。',
    ],
    [
      'write a short email to the pilot group that the new version is out on thursday and that they can keep all their notes',
      `Hello everyone,

The new version is out on Thursday. It updates itself, and all your notes stay where they are.

Thank you for trying it with us.
Emma`,
    ],
    [
      'look up how other companies do um staged rollouts of desktop applications',
      'staged rollout desktop application best practices',
    ],
    [
      'this test is flaky because it waits for a fixed time it should like wait until the window is there',
      'This test is flaky because it waits for a fixed time. It should wait until the window is there.',
    ],
    [
      "idea for the welcome screen don't explain anything just let people answer uh a message they already have",
      'Idea for the welcome screen: explain nothing, just let people answer a message that they already have.',
    ],
    [
      "i'm running five minutes late please start with the with the design review and i'll catch up",
      "I'm running five minutes late. Please start with the design review, and I'll catch up.",
    ],
    [
      'the release gate is um one week without a lost dictation and fewer than one failure in a thousand',
      'The release gate is one week without a lost dictation and fewer than one failure in a thousand.',
    ],
    [
      'write a reply to daniel that i agree with moving the text freeze to four but the release notes need another hour',
      `Hi Daniel,

Four o'clock works for the text freeze. The release notes need another hour, so please expect them at five.

Emma`,
    ],
    [
      'remember to ask the lawyer in two weeks whether the names are uh right now with the dictionary',
      'Ask the lawyer again in two weeks: are the names right now, with the dictionary?',
    ],
    [
      'translate to chinese please check whether the window also opens on the second screen',
      '请检查一下窗口在第二块屏幕上是否也能打开。',
    ],
    [
      'rename this function it no longer loads anything it only um only checks whether the file is there',
      'Rename this function: it no longer loads anything, it only checks whether the file is there.',
    ],
    [
      'find out what the difference between websocket ping and uh tcp keep alive is',
      'WebSocket ping vs TCP keepalive difference',
    ],
    [
      'looks great mia only the dot is a bit a bit hard to see in the dark theme',
      'Looks great, Mia. Only the dot is a bit hard to see in the dark theme.',
    ],
    [
      'write three questions for the next user interview about when people speak and when they type',
      `1. When did you last speak a text instead of typing it?
2. What made you go back to the keyboard?
3. Where would you never speak, even if it were faster?`,
    ],
    [
      'minutes of today we raise the share to five percent on thursday and look at the numbers uh friday morning',
      'Decided today: we raise the share to 5% on Thursday and look at the numbers on Friday morning.',
    ],
  ],
  todos: [
    [
      'Finish the release checklist',
      '- [x] Try the upgrade from the last three versions\n- [ ] Restore a backup of the back end',
    ],
    ['Send the new build to the pilot group', 'With a line on what has changed since last week.'],
    ['Read the answers from the pilot group', 'Lucas has sorted them by what people were writing.'],
    ['Decide on the launch date', 'Daniel needs it to book the machines.'],
    ['Draw the empty notes panel', 'Mia has a first sketch; it may be a single sentence.'],
    ['Shorten the launch film', '45 seconds at most, and it must work without sound.'],
    ['Invite the pilot group', '40 people from support, law and sales.'],
    ['Translate the welcome note', 'Both languages say the same, each in its own way.'],
    ['Book a room for the interviews', 'One with a window, since people speak more freely there.'],
  ],
}
