// Counts what the application's page does: components rendered, requests to the database, and its longest piece of work. It
// has to be there before the page loads, so that installing it loads the page anew.
import type { Browser, Page } from 'playwright-core';

export interface PageWork {
  /** How often each component was rendered, by its name; builds shorten names unless they are told not to. */
  readonly renders: Readonly<Record<string, number>>;
  readonly renderCount: number;
  readonly databaseRequests: number;
  /** The longest task of the page's thread, in processor time: whatever else the machine does doesn't count. */
  readonly longestBlockMs: number;
}

type CountedWork = Omit<PageWork, 'longestBlockMs'>;

export interface PageMeter {
  /** What the page has done since the last call, once it asks the database nothing more: a clock may go on. */
  takeWhenQuiet(): Promise<PageWork>;
}

const QUIET_MS = 3_000;
const LOOK_MS = 250;
const PAGE_THREAD = 'CrRendererMain';

interface TraceEvent {
  readonly name: string;
  readonly pid: number;
  readonly tid: number;
  /** Processor time, in microseconds. */
  readonly tdur?: number;
  readonly args?: { readonly name?: string };
}

/** The part of a React element's record that tells whether it was rendered. */
interface Fiber {
  readonly tag: number;
  readonly flags: number;
  readonly type: unknown;
  readonly alternate: Fiber | null;
  readonly child: Fiber | null;
  readonly sibling: Fiber | null;
  readonly memoizedProps: unknown;
  readonly memoizedState: unknown;
  readonly ref: unknown;
}

export async function installPageMeter(page: Page): Promise<PageMeter> {
  await page.addInitScript(countWork);
  await page.reload();
  const browser = page.context().browser();
  if (!browser) throw new Error('The page belongs to no browser');
  const take = () => page.evaluate(() => (globalThis as unknown as { takeWork(): CountedWork }).takeWork());
  await traceTasks(browser, page);
  return {
    async takeWhenQuiet() {
      let total = await take();
      // A status is shown for two seconds after a sync.
      for (let quietMs = 0; quietMs < QUIET_MS; quietMs += LOOK_MS) {
        await page.waitForTimeout(LOOK_MS);
        const work = await take();
        if (work.databaseRequests > 0) quietMs = 0;
        total = sumOf(total, work);
      }
      const longestBlockMs = longestTaskMs(await browser.stopTracing());
      await traceTasks(browser, page);
      return { ...total, longestBlockMs };
    },
  };
}

const traceTasks = (browser: Browser, page: Page) => browser.startTracing(page, { categories: ['toplevel'] });

function longestTaskMs(trace: Buffer): number {
  const { traceEvents } = JSON.parse(trace.toString()) as { traceEvents: TraceEvent[] };
  const threadOf = ({ pid, tid }: TraceEvent) => `${pid} ${tid}`;
  const threads = new Set(
    traceEvents
      .filter(({ name, args }) => name === 'thread_name' && args?.name === PAGE_THREAD)
      .map(threadOf),
  );
  return traceEvents
    .filter((event) => threads.has(threadOf(event)))
    .reduce((longest, { tdur = 0 }) => Math.max(longest, tdur / 1_000), 0);
}

function sumOf(first: CountedWork, second: CountedWork): CountedWork {
  const renders = { ...first.renders };
  for (const [name, count] of Object.entries(second.renders)) renders[name] = (renders[name] ?? 0) + count;
  return {
    renders,
    renderCount: first.renderCount + second.renderCount,
    databaseRequests: first.databaseRequests + second.databaseRequests,
  };
}

/** Runs in the page. */
function countWork(): void {
  let renders: Record<string, number> = {};
  let databaseRequests = 0;
  const PERFORMED_WORK = 1;
  const nameOf = (type: unknown): string => {
    const component = type as {
      displayName?: string;
      name?: string;
      render?: unknown;
      type?: unknown;
    } | null;
    if (!component) return '';
    return component.displayName || component.name || nameOf(component.render ?? component.type) || 'unnamed';
  };
  const FUNCTION_TAGS = [0, 1, 11, 14, 15];
  const visit = (root: Fiber, isNew: boolean) => {
    const waiting: [Fiber, boolean][] = [[root, isNew]];
    for (let next = waiting.pop(); next; next = waiting.pop()) {
      const [fiber, isMounted] = next;
      const { alternate, child } = fiber;
      const isFresh = isMounted || alternate === null;
      if (FUNCTION_TAGS.includes(fiber.tag) && (fiber.flags & PERFORMED_WORK) !== 0) {
        const hasChanged =
          isFresh ||
          alternate.memoizedProps !== fiber.memoizedProps ||
          alternate.memoizedState !== fiber.memoizedState ||
          alternate.ref !== fiber.ref;
        if (hasChanged) {
          const name = nameOf(fiber.type);
          renders[name] = (renders[name] ?? 0) + 1;
        }
      }
      // Nothing below was looked at when the children are the ones from before.
      if (child && (isFresh || alternate.child !== child)) {
        for (let each: Fiber | null = child; each; each = each.sibling) waiting.push([each, isFresh]);
      }
    }
  };
  Object.assign(globalThis, {
    __REACT_DEVTOOLS_GLOBAL_HOOK__: {
      supportsFiber: true,
      inject: () => 1,
      onCommitFiberUnmount() {},
      onPostCommitFiberRoot() {},
      onCommitFiberRoot: (_renderer: number, root: { current: Fiber }) => visit(root.current, false),
    },
    takeWork() {
      const renderCount = Object.values(renders).reduce((sum, count) => sum + count, 0);
      const work = { renders, renderCount, databaseRequests };
      renders = {};
      databaseRequests = 0;
      return work;
    },
  });
  const { send } = WebSocket.prototype;
  WebSocket.prototype.send = function (data) {
    // The last piece of a request begins with a zero.
    if (ArrayBuffer.isView(data) && (data as Uint8Array)[0] === 0) databaseRequests += 1;
    send.call(this, data);
  };
}
