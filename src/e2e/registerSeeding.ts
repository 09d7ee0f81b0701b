// Offers the seed scenarios to the frame. They load only when a test run asks for one.
import { registerShellCollaborator } from '../ground/platform/shellCollaborators';

registerShellCollaborator('seeding', {
  async runSeedScenario(name, options) {
    const { runSeedScenario } = await import('./runSeedScenario');
    await runSeedScenario(name, options);
  },
});
