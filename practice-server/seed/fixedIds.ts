// Concepts that the application knows by their id. Each is a row of `msemr_codeableconcept` whose
// code and name are the name given here; a pushed row may refer to any of them.

export const FIXED_CONCEPTS: Readonly<Record<string, string>> = {
  // Measures of a target or objective
  'Intervention-Techniques': 'f2d5664d-b0cb-47d9-864f-f2478a645561',
  'Consecutive-Weeks': '4ea42173-0bcc-ea11-a812-000d3a58ba85',
  'Duration-Type': '8825f0b8-0ead-435d-ad7f-03ba3f390009',
  'Rate-Period': 'f77e15ab-50d6-4f78-a14f-6f0454c68dc5',
  'Observation-Period': 'e5bbe999-24c9-46f9-953f-95fea71743dd',
  'Session-Duration': '4c93698a-b2a6-41b0-a23a-b65631897e3c',
  'Maximum-Count': '9b2a7d60-0bcc-ea11-a812-000d3a58ba85',
  'Maximum-Duration': 'd038426a-d44b-4148-a262-55c5574844e5',
  'Maximum-Rate': 'fff56e67-7dbe-489b-b95c-d52ed35a9aad',
  'TA-Chaining': 'df15c29b-e798-470f-973d-bcd64fa2d58c',
  'TA-Baseline-Probe': 'd0ec1897-b6a8-4faf-a435-bfc5ffc19c5c',
  'Prompt-Fading': '202f82ca-41be-47c4-ab84-659c9e1c1167',
  'Prompt-Strategy': '24e53b1e-e280-44ec-8d75-c6a957c4f2a4',
  'Prompt-Delay': 'b0c6f1d2-3a4c-4f5b-8d7e-9b0f8a1c2b3c',
  'Prompt-Score': 'c1d2e3f4-5a6b-7c8d-9e0f-1a2b3c4d5e6f',
  'Prompt-Sessions': 'd1e2f3a4-5b6c-7d8e-9f0a-1b2c3d4e5f6c',
  'Prompt-Autofade': 'f43cdf51-bcdb-471a-8f0b-8bbc985aea94',
  // Behaviour forms of measure
  Count: 'ac30d669-dac1-ea11-a812-000d3a58ba85',
  Duration: '0f22807f-6a8e-45ab-b421-5b150515b28a',
  Rate: '6cf3db3c-e235-4d1c-9be8-2349f07dddde',
  Abc: 'a0c7bdcb-d948-4c7b-a50a-92b272c6010f',
  // Observation codes
  'Obs-Count': '1d6ade48-ead0-ea11-a812-000d3a3477a0',
  'Obs-AverageDuration': '4b7e65c3-9ce4-4b9b-aebf-ebe8a65e3161',
  'Obs-TotalDuration': '049a4625-3b22-448c-925e-11b2f27c7476',
  'Obs-Prompt': '72dc32bb-11c7-436f-999e-8cc6a19ee994',
  'Obs-DTTGoal': '8c2355d7-8926-ea11-a810-000d3a347947',
  'Obs-TaskAnalysis': '1d64c893-a6b4-ea11-a812-000d3a58ba85',
  'Obs-RatePerMinute': '48d8e085-3aa4-439f-a857-2adc696708ec',
  'Obs-RatePerHour': 'd046fa09-3047-40d3-8b9f-e0808f997344',
  'Obs-SessionNarrative': '252823de-64b4-ed11-83fe-6045bd006127',
  'Obs-AbcObservation': '1a028d95-39f1-4c1d-a3fe-9087a9e99d4d',
  'Condition-Change': '07d1e3fd-8926-ea11-a810-000d3a347947',
  // Phases of an observation
  'Phase-Future': 'aa240d52-5653-ea11-a812-000d3a3477a0',
  'Phase-Baseline': '133a3f6a-5653-ea11-a812-000d3a3477a0',
  'Phase-Active': 'd0803770-5653-ea11-a812-000d3a3477a0',
  'Phase-Maintenance': 'ca342f7c-5653-ea11-a812-000d3a3477a0',
  'Manual-Change': '0e6dc6f8-fb53-ea11-a812-000d3a3477a0',
  'Automatic-Baseline': '6e4ac20a-fc53-ea11-a812-000d3a3477a0',
  // Achievement statuses
  Achieved: 'ddb3b064-45e9-e911-a95d-000d3a36e933',
  Sustaining: 'bb0bef82-45e9-e911-a95d-000d3a36e933',
  Generalizing: 'a1b2c3d4-45e9-e911-a95d-000d3a36e933',
  // Answers
  'DTT-Yes': '3543532b-7b17-ea11-a811-000d3a347d1c',
  'DTT-No': '988de95b-7b17-ea11-a811-000d3a347d1c',
  'TA-Yes': '64cfb76d-1fc6-ea11-a812-000d3a58ba85',
  'TA-No': 'aeaff848-d74e-eb11-a813-000d3a58ba85',
  'TA-NA': '92b84680-4f3b-4c93-9418-e0d9e033e6aa',
  'TA-Probe-Stopped': 'a11b3398-6aec-48e5-8f78-2ba44651d426',
  'TA-Step-Add': 'bf7691cd-8e63-45f5-b91c-45cde2004168',
  'TA-Step-Back': 'f735c0a1-5a56-4e68-8d40-ea79f06efc22',
  // Prompting
  'Fading-Across-Sessions': 'a61bec2e-b52c-445b-bfee-183d5714a2fa',
  'Fading-Within-Trials': 'db5cc099-b4b1-40fc-991a-42610a7eba97',
  'Most-To-Least': 'd8d7b127-a081-4a73-a766-2fc0e8cea812',
  'Least-To-Most': 'b685a998-4ec7-4c43-b126-ff100713160b',
  'Prompt-Response': '746ea23c-0bd7-4f25-8106-97248699c4cb',
  'Drive-Time': 'a7fa2123-6c0c-4339-b1ac-50fddc68eace',
};

/** Other rows that the application knows by their id. */
export const FIXED_ROWS: Readonly<Record<string, string>> = {
  system: '201f83af-fa12-eb11-a813-000d3a3477a0',
  'non-billable-learner': 'cdbc7999-4931-4533-91a1-213ca2026483',
  'prompt-independent': '2f093838-4759-4c3a-b278-5d26b21f9607',
  'prompt-no': '31ee4590-18e2-4227-b9fd-c4e05d9ade2e',
};
