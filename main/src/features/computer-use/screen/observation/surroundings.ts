import type { Rectangle } from 'electron';
import type { ComputerDriver, HelperApp, HelperWindow } from '../../driver/computer-driver.ts';
import { perMilleRangeText } from '../../format/boxes.ts';
import { occludingWindows } from '../../format/occluding-windows.ts';
import { belongsTo } from '../belongs-to.ts';
import type { ScreenContext } from '../screen-context.ts';
import type { TargetApp } from '../screen-memory.ts';
import { ownWindowIds } from './own-windows.ts';

const MOST_COVERS = 2;

interface Surroundings {
  target: TargetApp;
  windows: readonly HelperWindow[];
  apps: readonly HelperApp[];
  granted: readonly HelperApp[];
  frame: Rectangle;
}

/** Tells the agent if its target is not in front, not visible or covered. Other applications stay anonymous. */
export async function noteSurroundings(
  { overlay }: ScreenContext,
  driver: ComputerDriver,
  { target, windows, apps, granted, frame }: Surroundings,
): Promise<string[]> {
  const notes: string[] = [];
  const front = await driver.frontApp();
  if (front && !belongsTo(target, front, driver.platform)) {
    const isGranted = granted.some(({ pid }) => pid === front.pid);
    notes.push(
      `${isGranted ? `지금 맨 앞 앱: ${front.name}.` : '지금 맨 앞 앱은 허락 밖이다(이름은 알리지 않음).'} ` +
        `${target.name}이(가) 맨 앞이 아니면 입력하지 않는다. 입력하려면 app을 주어 다시 봐서 앞으로 가져온다.`,
    );
  }
  if (!windows.some(({ pid, layer }) => pid === target.pid && layer === 0)) {
    notes.push(`${target.name} 창이 화면에 없다. app을 주어 다시 보면 앞으로 가져온다.`);
  }
  const usable = apps
    .filter((app) => granted.includes(app) || belongsTo(target, app, driver.platform))
    .map(({ pid }) => pid);
  const covers = occludingWindows(windows, target.pid, usable, ownWindowIds(overlay));
  for (const { by, overlap } of covers.slice(0, MOST_COVERS)) {
    const kind = by.layer > 0 ? '시스템 경고·떠 있는 창' : '다른 앱 창';
    notes.push(
      `${target.name} 창의 ${perMilleRangeText(frame, overlap)} 부분을 허락 밖 창이 덮고 있다(${kind}). ` +
        '그곳을 누르면 실행기가 대상 창을 올리거나 비켜 옮긴 뒤 누른다.',
    );
  }
  return notes;
}
