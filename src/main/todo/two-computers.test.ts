// Two computers of one user, and a network that loses requests and answers: in the end all have the same to-dos.
// For thousands of tries: RUNS=5000 npx vitest run --project unit two-computers
import fc from 'fast-check'
import { afterAll, expect, test } from 'vitest'
import type { HelpDoTodo, HelpDoTodoChanges } from '#shared/todo/records'
import { openInMemoryDatabase } from '../database/connection'
import type { HelpDoUploadRequest } from './rows'
import { HelpDoTodoStore } from './todo-store'

const RUNS = Number(process.env.RUNS ?? 200)

const db = openInMemoryDatabase()
afterAll(() => db.close())
const store = new HelpDoTodoStore(() => db)

/**
 * Simulates the service, which accepts only changes to its current copy, and carries out each request only
 * once.
 */
class Service {
  readonly todos = new Map<string, HelpDoTodo>()
  readonly late: HelpDoUploadRequest[] = []
  private readonly tickets = new Set<string>()
  private seq = 0

  take(request: HelpDoUploadRequest): { isTaken: boolean; todo: HelpDoTodo | undefined } {
    const { operation, ticket, todo } = request
    const current = this.todos.get(todo.id)
    if (current && (this.tickets.has(ticket) || operation === 'cancel_create')) {
      return { isTaken: true, todo: current }
    }
    const expectedVersion = 'base' in request ? request.base.version : undefined
    if (current?.version !== expectedVersion || operation === 'delete_unconfirmed') {
      return { isTaken: false, todo: current }
    }
    this.tickets.add(ticket)
    const taken = { ...todo, version: todo.version + 1, seq: ++this.seq }
    this.todos.set(todo.id, taken)
    return { isTaken: true, todo: taken }
  }

  changesSince(cursor: number) {
    return { todos: [...this.todos.values()].filter(({ seq }) => seq > cursor), cursor: this.seq }
  }
}

class Computer {
  /** The edits that were made on this computer, by the ids of the to-dos. */
  readonly written = new Map<string, Partial<HelpDoTodo>>()

  constructor(
    private readonly owner: string,
    private readonly service: Service,
  ) {
    db.prepare('DELETE FROM help_do_accounts WHERE owner = ?').run(owner)
    store.accounts.read(owner)
  }

  get snapshot() {
    return store.snapshot(this.owner, 'ready')
  }

  readonly steps = {
    plan: (_: number, title: string) => {
      const running = store.accounts.begin(this.owner, title)
      const actions = [{ type: 'create_todo' as const, title, notes: '', remind_at: null }]
      if (running !== 'busy') store.applyPlan(this.owner, running, { actions })
    },
    title: (which: number, title: string) => this.edit(which, { title }),
    notes: (which: number, notes: string) => this.edit(which, { notes }),
    complete: (which: number) => this.edit(which, { completed: true }),
    reopen: (which: number) => this.edit(which, { completed: false }),
    delete: (which: number) => {
      const todo = this.pick(which)
      if (todo) store.change(this.owner, { kind: 'delete', ...todo })
    },
    'keep mine': () => this.resolve('local'),
    'take theirs': () => this.resolve('remote'),
    pull: () => {
      const { todos, cursor } = this.service.changesSince(store.accounts.read(this.owner).cursor)
      store.applyPage(this.owner, todos, cursor)
    },
    push: (which: number) => {
      const request = this.claim(which)
      if (request) this.hear(request, this.service.take(request))
    },
    'push, the request is lost': (which: number) => void this.claim(which),
    'push, the answer is lost': (which: number) => {
      const request = this.claim(which)
      if (request) this.service.take(request)
    },
    'push, the request is late': (which: number) => {
      const request = this.claim(which)
      if (request) this.service.late.push(request)
    },
    'a late request arrives': () => {
      const request = this.service.late.shift()
      if (request) this.service.take(request)
    },
  }

  private edit(which: number, changes: Partial<HelpDoTodoChanges>) {
    const todo = this.pick(which)
    if (!todo || !store.change(this.owner, { kind: 'update', ...todo, changes })) return
    this.written.set(todo.id, { ...this.written.get(todo.id), ...changes })
  }

  private pick(which: number) {
    const { todos } = this.snapshot
    return todos[which % todos.length]
  }

  private claim(which: number) {
    const pending = store.pending(this.owner)
    const upload = pending[which % pending.length]
    return upload && store.claimUpload(this.owner, upload.todo.id)
  }

  private hear(request: HelpDoUploadRequest, { isTaken, todo }: ReturnType<Service['take']>) {
    if (isTaken && todo) store.acknowledge(this.owner, request, todo)
    else store.conflict(this.owner, request, todo ? { kind: 'record', todo } : { kind: 'missing' }, true)
  }

  private resolve(choice: 'local' | 'remote') {
    for (const { local } of this.snapshot.conflicts) {
      store.resolve(this.owner, { kind: 'resolve', ...local, choice })
    }
  }
}

type Action = keyof Computer['steps']
interface Step {
  action: Action
  computer: number
  which: number
}

const NETWORK: Action[] = [
  'pull',
  'push',
  'push, the request is lost',
  'push, the answer is lost',
  'push, the request is late',
  'a late request arrives',
]

function stepsOf(...actions: Action[]) {
  const action = fc.constantFrom(...actions, ...NETWORK)
  return fc.array(fc.record({ action, computer: fc.nat(1), which: fc.nat(3) }), { maxLength: 50 })
}

function run(steps: Step[]) {
  const service = new Service()
  const computers = [new Computer('first', service), new Computer('second', service)] as const
  for (const [index, { action, computer, which }] of steps.entries()) {
    computers[computer]!.steps[action](which, `${action} ${index}`)
  }
  return { service, computers }
}

/**
 * Synchronises both computers over a network that works, often enough that nothing should stay pending, and
 * keeps the local version in every conflict. Returns the number of conflicts.
 */
function settle(computers: readonly Computer[]) {
  let questions = 0
  for (let round = 0; round < 4; round++) {
    for (const computer of computers) {
      const { steps } = computer
      steps.pull()
      for (let left = 3 * computer.snapshot.pending; left > 0; left--) steps.push(left)
      questions += computer.snapshot.conflicts.length
      steps['keep mine']()
    }
  }
  return questions
}

const contents = (todos: HelpDoTodo[]) =>
  todos
    .filter(todo => todo.state !== 'deleted')
    .map(({ id, title, notes, state, version }) => [id, title, notes, state, version].join())
    .sort()

test('both computers end with the to-dos of the service', () => {
  const steps = stepsOf('plan', 'title', 'notes', 'complete', 'reopen', 'delete', 'keep mine', 'take theirs')
  const check = fc.property(steps, steps => {
    const { service, computers } = run(steps)
    settle(computers)
    for (const { snapshot } of computers) {
      expect(snapshot).toMatchObject({ status: 'ready', pending: 0 })
      expect(contents(snapshot.todos)).toEqual(contents([...service.todos.values()]))
    }
  })
  fc.assert(check, { numRuns: RUNS })
})

test('titles written on one computer and notes on the other are all kept, without a question', () => {
  const steps = stepsOf('plan', 'title', 'notes').map(steps =>
    steps.map(step => {
      const writer = { title: 0, notes: 1 }[step.action as string]
      return { ...step, computer: writer ?? step.computer }
    }),
  )
  const check = fc.property(steps, steps => {
    const { service, computers } = run(steps)
    expect(settle(computers)).toBe(0)
    for (const { snapshot, written } of computers) {
      expect(snapshot).toMatchObject({ status: 'ready', pending: 0 })
      for (const [id, texts] of written) expect(service.todos.get(id)).toMatchObject(texts)
    }
  })
  fc.assert(check, { numRuns: RUNS })
})
